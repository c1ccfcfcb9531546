/*
 * Common ground for tools that work within a box drawn in the slices. It owns the box, finds the
 * volume to edit, and handles the keys and the switch between a box in space and one in a slice.
 * DrawSlice turns the box of a slice into a flat shape, which may be narrowed by a depth function,
 * and adds it to the volume or removes it.
 */
#include "VexelCAD/tools/slices/xBoxRegionWidget.h"

#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/DrawInSlice.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"

using ml::vec3d;

namespace {

/// Where boxes may be: in the CT, or without one around the volume.
BoxRegion::Box GetSpace(const xVolumeLabel* label) {
    double bounds[6]{};
    if (vtkImageData* const ct = xDatasetResampleWidget::GetCt())
        ct->GetBounds(bounds);
    else if (label)
        label->GetTransformedBounds(bounds);
    // VTK gives bounds as pairs of low and high for each axis, so the even ones form the low
    // corner. With neither CT nor volume all six stay 0 and the space is a single point.
    return {vec3d(bounds[0], bounds[2], bounds[4]), vec3d(bounds[1], bounds[3], bounds[5])};
}

xVolumeLabel* FindTarget(int only) {
    const auto labels = GetVolumesToDraw(only);
    return labels.empty() ? nullptr : labels.front();
}

}  // namespace

// Without a label, -1 stands for no particular volume. The space is worked out from m_fixed, so
// that must be declared before m_box, and it does not follow later changes of the selection.
xBoxRegionWidget::xBoxRegionWidget(const xVolumeLabel* label)
    : xWidget(false), m_fixed(label ? label->GetId() : -1), m_box(GetSpace(FindTarget(m_fixed))) {
    m_parts.Add(m_box);
    xDocument::GetInputMode()->NotifyEnableDisableRotations(nullptr, false);
}

xBoxRegionWidget::~xBoxRegionWidget() {
    if (const auto& input = xDocument::GetInputMode()) input->NotifyEnableDisableRotations(nullptr, true);
}

void xBoxRegionWidget::SetSliceSwitch(xBoxRegionParams& params, const QString& settings) {
    m_params = &params;
    // Set directly and before the callback exists, so the stored value is not written back; the
    // box is told separately at the end.
    params.IndividualSliceMode.Value = ReadIntegerSetting(settings, "individual_slice", 0) != 0;
    params.IndividualSliceMode.ChangedCallback = [this, settings](bool on, bool) {
        m_box.SetInSlice(on);
        WriteIntegerSetting(settings, "individual_slice", on);
    };
    m_box.SetInSlice(params.IndividualSliceMode.Value);
}

xVolumeLabel* xBoxRegionWidget::GetTarget() const {
    return FindTarget(m_fixed);
}

void xBoxRegionWidget::DrawSlice(bool adds, const std::function<double(const vec3d&)>& depth) {
    xVolumeLabel* const label = GetTarget();
    const x2DViewWidget* const slice = m_box.GetSlice();
    // A box in space has no slice, so nothing is drawn for it here.
    if (!label || !slice || !m_box.Get()) return;
    const ml::frame plane = GetSlicePlane(*slice);
    const ml::box3d box = GetBoxAlong(plane, m_box.Get()->low, m_box.Get()->high);
    const vec3d &low = box.min, &high = box.max;
    PlaneShape shape({{low, {high.x, low.y, 0}, high, {low.x, high.y, 0}}});
    // The shape lives in the coordinates of the plane, while the depth function expects the world,
    // hence plane.Out. Without a function the full rectangle is used.
    if (depth)
        shape = shape.Within(PlaneShape::Where([&](const vec3d& at) { return depth(vec3d(plane.Out(at))); }, low, high,
                                               label->GetMinSpacing()));
    if (!shape.IsEmpty()) DrawInSlice(*label, *slice, adds ? SliceEdit::Add : SliceEdit::Remove, shape, GetLabel());
}

bool xBoxRegionWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    // A key held down must not act again and again, or Tab would keep flipping the switch.
    if (autoRepeat) return xWidget::OnKeyPress(key, autoRepeat, keys, view);
    // These keys widen the selection to all there is and delete no voxels; with a modifier they go
    // to the base class.
    if ((key == Qt::Key_Delete || key == Qt::Key_Backspace) && keys == TModifierKeys::None)
        m_box.SelectAll();
    else if (key == Qt::Key_Tab && m_params)
        m_params->SetIndividualSliceModeEmit(!m_params->IndividualSliceMode.Value, true);
    else if (key == Qt::Key_Escape)
        m_box.Clear();
    else if (key == Qt::Key_Return)
        Accept();
    else
        return xWidget::OnKeyPress(key, autoRepeat, keys, view);
    return true;
}
