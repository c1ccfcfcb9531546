/*
 * Collects the mouse's path in one slice as an outline and, on release, hands it as a closed shape
 * to the base class to draw. An outline that isn't empty is the sign that a drawing is under way.
 * The delete buttons take out what a slice shows of each volume, with a square large enough to
 * cover it.
 */
#include "VexelCAD/tools/voxels/xVolumeLassoWidget.h"

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;

xVolumeLassoWidget::xVolumeLassoWidget(const xVolumeLabel* label) : xSliceDrawWidget(label) {
    m_params.DeleteSagittal.InvokeCallback = [this] { DeleteContours(TViewMode::Sagittal); };
    m_params.DeleteCoronal.InvokeCallback = [this] { DeleteContours(TViewMode::Coronal); };
    m_params.DeleteAxial.InvokeCallback = [this] { DeleteContours(TViewMode::Axial); };
    SetModeButtons(m_params);
    SetHint(QObject::tr("Draw around a place in a slice."));
}

bool xVolumeLassoWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const auto place = Aim(x, y, keys, view);
    if (place) m_outline = {*place};
    return place.has_value();
}

bool xVolumeLassoWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (m_outline.empty()) return false;
    const auto place = view == m_view ? Find(x, y, view) : std::nullopt;
    // Points nearer than 0.05 to the last one, or in another view, are dropped, but the move still
    // counts as handled.
    if (!place || distance(*place, m_outline.back()) < 0.05) return true;
    m_outline.push_back(*place);
    Redraw();
    return true;
}

bool xVolumeLassoWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (m_outline.empty()) return false;
    Accept();
    return true;
}

void xVolumeLassoWidget::Accept() {
    // The shape copies the outline before Reject empties it.
    const PlaneShape shape({m_outline});
    Reject();
    Draw(shape);
}

void xVolumeLassoWidget::Reject() {
    m_outline.clear();
    Redraw();
}

void xVolumeLassoWidget::DeleteContours(TViewMode mode) {
    const xScene* const scene = xDocumentContext::Get().scene;
    const auto* const slice = dynamic_cast<x2DViewWidget*>(scene ? scene->GetView(mode) : nullptr);
    if (!slice) return;
    const QString step = m_params.DeleteContours.Text;
    const xUndoStep all(xDocument::GetUndoManager().get(), step, TUndoEvent::Refresh);
    const ml::frame plane = GetSlicePlane(*slice);
    for (xVolumeLabel* const label : GetVolumesToDraw(m_fixed)) {
        double bounds[6];
        label->GetTransformedBounds(bounds);
        const vec3d low(bounds[0], bounds[2], bounds[4]), high(bounds[1], bounds[3], bounds[5]);
        const vec3d middle = plane.In(ml::vec3f((low + high) / 2));
        // Half the diagonal is the radius of a ball around the box: 20 by 30 by 60 gives 35. A
        // plane farther from the middle misses the volume, and a square of side 70 covers any cut
        // through it.
        const double reach = distance(low, high) / 2;
        if (std::abs(middle.z) > reach) continue;
        const vec3d x(reach, 0, 0), y(0, reach, 0);
        DrawInSlice(*label, *slice, SliceEdit::Remove,
                    PlaneShape({{middle - x - y, middle + x - y, middle + x + y, middle - x + y}}), step);
    }
}
