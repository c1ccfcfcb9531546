/*
 * Removes what a box holds from the target volume, either in one slice or through the whole depth
 * of the box, or empties the volume. Both 3D ways rewrite the voxels as depths, which are positive
 * inside the body and negative outside.
 */
#include "VexelCAD/tools/slices/xDeleteRegionWidget.h"

#include "VexelCAD/tools/voxels/ApplyToVolumes.h"
#include "VexelCAD/tools/voxels/EditVoxels.h"

xDeleteRegionWidget::xDeleteRegionWidget(const xVolumeLabel* label) : xBoxRegionWidget(label) {
    SetSliceSwitch(m_params, "CONTOURING_DELETE_REGION");
    m_box.Changed = [this] { m_params.SetDeleteInsideROIEnable(m_box.Get().has_value()); };
    // There is no box yet; the callback above enables the button once there is one.
    m_params.DeleteInsideROI.Enable = false;
    Bind(m_params.DeleteInsideROI, [this] { Accept(); });
    Bind(m_params.DeleteAll, [this] { DeleteAll(); });
    SetHint(QObject::tr("Drag a box in a slice around what shall go."));
}

// Both ends are included, so a size of 512 gives 0 to 511.
static VoxelExtent GetWhole(vtkImageData& volume) {
    const int* const size = volume.GetDimensions();
    return {0, size[0] - 1, 0, size[1] - 1, 0, size[2] - 1};
}

void xDeleteRegionWidget::Accept() {
    xVolumeLabel* const label = GetTarget();
    if (!label || !m_box.Get()) return;
    if (m_box.GetSlice()) {
        DrawSlice(false, {});
    } else {
        const BoxRegion::Box box = *m_box.Get();
        const bool done = ApplyToVolumes({label}, GetLabel(), [&](vtkImageData& volume, Job& job) -> Status {
            EditVoxels(
                *label, volume, GetWhole(volume),
                [&](const ml::vec3d& place, double depth) { return std::min(depth, box.GetDistance(place)); }, job);
            return {};
        });
        // The box stays, so that the user can try again.
        if (!done) return;
    }
    m_box.Clear();
}

void xDeleteRegionWidget::DeleteAll() {
    xVolumeLabel* const label = GetTarget();
    if (!label) return;
    ApplyToVolumes({label}, QObject::tr("Clear Volume"), [&](vtkImageData& volume, Job& job) -> Status {
        // One value below zero for each voxel leaves no surface anywhere.
        const double outside = -label->GetMaxSpacing();
        EditVoxels(
            *label, volume, GetWhole(volume), [&](const ml::vec3d&, double) { return outside; }, job);
        return {};
    });
}
