/*
 * Shows a named point as a ball with a text label beside it, in 3-D views and no others.
 * SetPositionAndText names and places the marker and builds the ball if there is none yet; loading
 * from a project ends in the same call. View events then create one label per view once the ball
 * exists, and the label reads name, colour and place from the marker each time it is painted.
 */
#include "VexelView/items/TToothMarker.h"

#include <QPainter>
#include <QPainterPath>

#include "VexelView/items/Shapes.h"
#include "VexelView/views/ViewItem.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/xViewWidgetBase.h"

class TToothMarker::Label : public ViewItem {
public:
    Label(const TToothMarker& marker, xViewWidgetBase& view) : ViewItem(view), m_marker(marker), m_view(view) {}

    void Paint(QPainter& painter, int height) const override {
        if (!m_marker.IsVisible() || m_marker.IsDeleted()) return;
        const DisplayPoint at = m_view.WorldToDisplay(m_marker.GetOrigin());
        const double beside = 8 * xViewWidgetParams::sPixelRatio;
        QPainterPath text;
        // Display points count upwards from the bottom and the painter downwards from the top,
        // hence the subtraction from `height`. At pixel ratio 1 and height 400, a marker at (100,
        // 50) gets its text at (108, 342), right of it and above.
        text.addText(at.v[0] + beside, height - at.v[1] - beside, ViewFont(15, true), m_marker.GetName());
        painter.setRenderHint(QPainter::Antialiasing);
        // The dark outline goes first; the fill then covers the half of it that lies inside the
        // letters.
        painter.strokePath(text, QPen(QColor(0, 0, 0, 200), beside / 3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter.fillPath(text, m_marker.GetColor());
    }

private:
    // The marker owns its labels through m_labels, so this reference does not outlive it.
    const TToothMarker& m_marker;
    const xViewWidgetBase& m_view;
};

TToothMarker::TToothMarker(PlannerHost& host) : TItem3D(host) {
    SetType(_TOOTH_MARKER_OBJECT);
    SetOriginalColor(Qt::yellow);
}
TToothMarker::~TToothMarker() = default;

void TToothMarker::SetPositionAndText(const VolumePoint& position, const QString& text) {
    SetName(text);
    if (!Body) {
        // One ball serves all markers; later calls only rename and move.
        static const ItemMeshPtr ball = shapes::Ball(2);
        SetBody(ball);
        SetColorOn3D(GetColor());
    }
    SetPosition(position);
    Host().SetIsSceneChanged();
}

void TToothMarker::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    if (view->GetImageType() != TImageType::View3D) return;
    TItem3D::OnViewWidgetEvent(view, event);
    if (event == TViewEvent::Hidden || event == TViewEvent::Destroyed) {
        m_labels.erase(view);
    } else if (auto* const widget = dynamic_cast<xViewWidgetBase*>(view); widget && Body) {
        // An event that came before the ball was built left no label, so each later one checks
        // again.
        std::unique_ptr<Label>& label = m_labels[view];
        if (!label) label = std::make_unique<Label>(*this, *widget);
    }
}

void TToothMarker::UpdateStatusInfo(Object3DMode mode) {
    if (mode == _MOVE_MODE) Host().ShowInfo(tr("Move Object"));
    if (mode == _DRAW_MODE) Host().ShowInfo(tr("Select Top of the Implant"));
}

Status TToothMarker::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const Status base = TObject3D::SaveToXML(document, prefix); !base) return base;
    if (Body) document.SetVector(prefix + "ORIGIN", GetOrigin().v, 3);
    document.SetData(prefix + "CadToothInfoOrderNumber", m_toothOrder);
    document.SetData(prefix + "CadToothInfoType", m_toothType);
    return {};
}

Status TToothMarker::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const Status base = TObject3D::LoadFromXML(document, prefix); !base) return base;
    document.GetData(prefix + "CadToothInfoOrderNumber", m_toothOrder);
    document.GetData(prefix + "CadToothInfoType", m_toothType);
    VolumePoint origin;
    // A marker without a place is refused, while missing tooth numbers above do not stop the load.
    if (document.GetVector(prefix + "ORIGIN", origin.v, 3) != 0)
        return Fail(Failure::Kind::BadFile, "Invalid object data in project file:" + prefix.toStdString());
    SetPositionAndText(origin, GetName());
    SetVisible(false);  // they serve while teeth are placed
    // Comes after the setters, so that loading does not leave the marker marked as changed.
    SetModified(false);
    return {};
}
