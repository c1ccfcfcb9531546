/*
 * Shows a numbered ball at a point, with an optional larger sphere around it. The constructor
 * fixes number, colour and place; later view events go to the ball, to the sphere and to a map
 * that holds one label per view. A label keeps references to its marker and its view, so it has to
 * go before either of them does.
 */
#include "VexelView/scans/xMarkerVTK.h"

#include <QPainter>

#include "VexelView/items/Shapes.h"
#include "VexelView/views/ViewItem.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/xViewWidgetBase.h"

/// The number beside the point.
class xMarkerVTK::Label : public ViewItem {
public:
    Label(const xMarkerVTK& marker, xViewWidgetBase& view) : ViewItem(view), m_marker(marker), m_view(view) {}

    void Paint(QPainter& painter, int height) const override {
        // A slice shows the number while the point is at most UnitsPerMm() away from its plane;
        // 3-D-like pictures skip this test.
        if (!Is3DLike(m_view.GetImageType())) {
            const double depth = views::Dot(m_marker.GetOrigin() - m_view.GetWidgetOrigin(), m_view.GetWidgetNormal());
            if (std::abs(depth) > m_marker.UnitsPerMm()) return;
        }
        const DisplayPoint at = m_view.WorldToDisplay(m_marker.GetOrigin());
        const double size = 18 * xViewWidgetParams::sPixelRatio;
        // Display y counts up from the bottom, the painter's y down from the top. With size 18,
        // height 500 and a point at (100, 200), the disc starts at (109, 273) and ends at y 291,
        // which is 9 above the point's y of 300.
        const QRectF disc(at.v[0] + size / 2, height - at.v[1] - 1.5 * size, size, size);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Qt::black, size / 18));
        painter.setBrush(m_marker.GetColor());
        painter.drawEllipse(disc);
        painter.setPen(m_marker.GetColor().lightnessF() > 0.55 ? Qt::black : Qt::white);
        painter.setFont(ViewFont(12, true));
        painter.drawText(disc, Qt::AlignCenter, m_marker.GetName());
    }

private:
    const xMarkerVTK& m_marker;
    const xViewWidgetBase& m_view;
};

// Numbers count from 1 and the 16 colours repeat: 1 and 17 are both blue.
QColor xMarkerVTK::Color(int number) {
    static const QColor colors[] = {Qt::blue,      Qt::green,      Qt::yellow,   Qt::cyan,
                                    Qt::magenta,   Qt::red,        Qt::white,    Qt::darkBlue,
                                    Qt::darkGreen, Qt::darkYellow, Qt::darkCyan, Qt::darkMagenta,
                                    Qt::darkRed,   Qt::lightGray,  Qt::gray,     Qt::darkGray};
    return colors[std::size_t(number - 1) % std::size(colors)];
}

xMarkerVTK::xMarkerVTK(PlannerHost& host, const VolumePoint& place, int number) : TItem3D(host) {
    SetType(_SELECTION_OBJECT);  // which no project keeps
    SetName(QString::number(number));
    static const ItemMeshPtr ball = shapes::Ball(1.2);
    SetBody(ball);
    SetColor(Color(number));
    Body->SetPickable(false);
    SetPosition(place);
}
// Defined here because the header only declares Label, and unique_ptr needs the complete class to
// delete one.
xMarkerVTK::~xMarkerVTK() = default;

void xMarkerVTK::SetOuterSphereRadius(double radius) {
    if (radius <= 0) return m_around.reset();
    m_around = std::make_unique<TPolyObjectVTK>(shapes::Ball(2 * radius), UnitsPerMm());
    // Pose and colour are taken over at this moment, so the marker must already have both.
    m_around->SetPose(Pose());
    m_around->SetColor(GetColor());
    m_around->SetTransparency(18);
    m_around->SetPickable(false);
    m_around->SetMeshMode(false);
    Host().SetIsSceneChanged();
}

void xMarkerVTK::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    TItem3D::OnViewWidgetEvent(view, event);
    if (m_around) m_around->OnViewWidgetEvent(view, event);
    if (event == TViewEvent::Hidden || event == TViewEvent::Destroyed) {
        m_labels.erase(view);
    } else if (auto* const widget = dynamic_cast<xViewWidgetBase*>(view)) {
        // Later events of the same view find the label that the first one made.
        std::unique_ptr<Label>& label = m_labels[view];
        if (!label) label = std::make_unique<Label>(*this, *widget);
    }
}
