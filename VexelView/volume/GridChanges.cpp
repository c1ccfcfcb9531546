/*
 * Turns, mirrors, reorients or trims the voxels of the open volume and brings the rest of the
 * scene along. Each operation changes the voxels first and then calls Finish, with a transform
 * from old places to new ones where it has one. An operation that fails returns before Finish, so
 * undo steps, bookmarks and crop box stay. ObjectsOutside changes nothing and only counts what a
 * box would leave out.
 */
#include "VexelView/volume/GridChanges.h"

#include <vtkImageData.h>
#include <vtkTransform.h>

#include <cmath>

#include "VexelCAD/library/volume/CentredTransforms.h"
#include "VexelCAD/library/volume/ReOrientateVolume.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/jobs/RunWithProgress.h"

namespace gridchanges {

/// Everything that stood on the old grid takes its place on the new one.
static void Finish(TMainForm& form, vtkTransform* moved) {
    form.Volume()->SetModified(true);
    form.ClearUndoStack();  // its steps belong to the old grid
    // `moved` is null after mirroring, where StudyPlace has been mirrored beforehand.
    form.AfterDatasetModified(moved);
    TLayoutManager& layout = *form.LayoutManager;
    // The crop box was measured on the old grid, so it opens to the whole of the new one.
    if (xVolumeVTK* const look = layout.GetPresenter3D()) look->InitializeCropPlanes();
    if (auto* const cross =
            qobject_cast<TCoordinateSystem*>(form.Control3DCollection->GetObject3D(_COORDINATE_SYSTEM_OBJECT)))
        cross->Reset(1);
    if (layout.GetBookmarkCount() > 0) {
        layout.DeleteAllBookmarks();
        form.UpperToolbar->UpdateMeasurementsMenu();
        form.ShowInfo(TMainForm::tr("Bookmarks of the views were deleted: their places are elsewhere now."));
    }
    TItem3DCollection::CheckPlan(form);
    layout.ResetZoom();
    form.SetIsSceneChanged();
    form.Draw();
}

Status Turn(TMainForm& form, int axis, bool positive) {
    TRawData& volume = *form.Volume();
    double old[3];
    // The centre is copied and the matrix made before the voxels turn, because both need the old
    // image.
    volume.Image()->GetCenter(old);
    const auto turn =
        xVolumeLibrary::GetRotationMatrix(volume.Image(), xVolumeLibrary::TAxis(axis), positive ? 90 : -90);
    const int direction = positive ? 0 : 1;
    // The voxel operation about y counts the other way round.
    const Status turned = axis == 0   ? volume.RotateSagittal(direction)
                          : axis == 1 ? volume.RotateCoronal(1 - direction)
                                      : volume.RotateAxial(direction);
    if (!turned) return turned;
    // The new volume begins at the origin again.
    const double* const centre = volume.Image()->GetCenter();
    // Adds the shift between the two centres. A 100 x 200 x 50 grid with spacing 1, turned about
    // z, becomes 200 x 100 x 50, and the shift is (50, -50, 0).
    turn->Translate(centre[0] - old[0], centre[1] - old[1], centre[2] - old[2]);
    Finish(form, turn.get());
    return {};
}

void Mirror(TMainForm& form, int axis) {
    TRawData& volume = *form.Volume();
    // The voxel operations are named by the axis that they turn about within a slice.
    axis == 0 ? volume.FlipY() : axis == 1 ? volume.FlipX() : volume.FlipZ();
    StudyPlace::Of(volume).Mirror(volume, axis);
    Finish(form, nullptr);
}

Status ReOrient(TMainForm& form, const DefaultVectors& plane, const VolumePoint& centre, bool whole) {
    TRawData& volume = *form.Volume();
    DefaultVectors axes = plane;
    VolumePoint origin = centre;
    vtkNew<vtkImageData> turned;
    // The work is done on a deep copy, so the volume keeps its voxels if the reorientation fails.
    // Only ApplyTransformedVolume takes the result over. The job can't be cancelled.
    auto moved = RunWithProgress(TMainForm::tr("Apply Adjusted Orientation Axis"),
                                 [&](Job&) -> Result<std::unique_ptr<vtkTransform, vtkDeleter<vtkTransform>>> {
                                     turned->DeepCopy(volume.Image());
                                     return xVolumeLibrary::ReOrientateVolume(turned, !whole, axes.Tangent.v,
                                                                              axes.ViewUp.v, axes.Normal.v, origin.v);
                                 },
                                 {.cancelable = false, .busy = true});
    if (!moved) return tl::unexpected(moved.error());
    if (const Status taken = volume.ApplyTransformedVolume(turned, moved->get()); !taken) return taken;
    Finish(form, moved->get());
    return {};
}

// An item counts once, however many axes it fails on, and only the origin of its frame is tested,
// not its extent. The box's faces belong to the inside; deleted items and those without a frame
// don't count.
int ObjectsOutside(const TMainForm& form, const VolumePoint& low, const VolumePoint& high) {
    int outside = 0;
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) {
        const auto frame = item->IsDeleted() ? std::nullopt : item->GetFrame();
        for (int a = 0; frame && a < 3; ++a) {
            if (frame->Origin.v[a] >= low.v[a] && frame->Origin.v[a] <= high.v[a]) continue;
            ++outside;
            break;
        }
    }
    return outside;
}

Status Trim(TMainForm& form, const VolumePoint& low, const VolumePoint& high) {
    TRawData& volume = *form.Volume();
    const VoxelPoint first = volume.Convert3D_Raw(low), last = volume.Convert3D_Raw(high);
    std::array<int, 3> from, to;
    for (int a = 0; a < 3; ++a) {
        // Rounds outwards to whole voxels, with 1e-6 against rounding noise: 10.3 to 20.2 becomes
        // 10 to 21, while 12.0000001 as upper end stays 12. `to` is exclusive. Since `from` stops
        // one short of the size, at least one voxel remains and the second clamp has valid limits.
        from[a] = std::clamp(int(std::floor(first.v[a] + 1e-6)), 0, volume.GetRawDims()[a] - 1);
        to[a] = std::clamp(int(std::ceil(last.v[a] - 1e-6)), from[a] + 1, volume.GetRawDims()[a]);
    }
    VolumeVector offset;
    // The signal brings the offset while TrimVolume runs. The lambda refers to a local variable,
    // so it's disconnected before any return, the failed one included.
    const auto told = QObject::connect(&volume, &TRawData::Trimmed, [&](const VolumeVector& by) { offset = by; });
    const Status trimmed = volume.TrimVolume(from, to);
    QObject::disconnect(told);
    if (!trimmed) return trimmed;
    vtkNew<vtkTransform> moved;
    // Things move against the offset: with 10 in x, what stood at 25 stands at 15.
    moved->Translate((-offset).v);
    Finish(form, moved);
    return {};
}

}  // namespace gridchanges
