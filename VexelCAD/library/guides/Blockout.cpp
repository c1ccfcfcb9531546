/*
 * Fills the undercuts of a scan by way of a distance volume and takes a closed surface from it at
 * the wanted offset. BlockOutUndercuts leads: it evens out or shifts a copy of the scan, lets
 * AddWalls lengthen an open border, samples distances with x along the undercuts, and casts a
 * shadow down x. Smoothing and room for a tool then change the same volume, while an earlier copy
 * guards what they may not take off. TakeSurface meshes the volume, and GiveEdgesRoom corrects
 * that mesh last. Low values lie in the body and high ones outside; the helpers count on it.
 */
#include "VexelCAD/library/guides/Blockout.h"

#include <vtkImageData.h>
#include <vtkNew.h>
#include <vtkPoints.h>
#include <vtkTransform.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <vector>

#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/GiveEdgesRoom.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/models/xBoundaryExtrude.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/SmoothVolume.h"
#include "VexelCAD/library/volume/UndercutDirection.h"
#include "VexelCAD/library/volume/VolumeMerge.h"
#include "VexelCAD/library/volume/VolumeValues.h"
#include "VexelCAD/library/volume/grid.h"

namespace {

/// As xVolumeLibrary::Undercut, with shadows that widen by the angle along x. Distances stop at the volume's highest
/// value; what is farther takes its distance from its neighbours as the shadow comes near.
void CastWideningShadow(vtkImageData* volume, float tolerance, double angle, const Job& job) {
    // Goes slice by slice along x and keeps in `shadow` the least distance cast so far. A voxel
    // looks at up to nine places of the slice before, adds the way to each within the slice, and
    // takes off the growth: at a spacing of 0.2 and an angle of 0.1 that is 0.02, so ten slices
    // widen the shadow by 0.2 mm.
    constexpr float unknown = std::numeric_limits<float>::infinity();
    const ml::voxel::grid grid(volume);
    auto* const voxels = static_cast<float*>(volume->GetScalarPointer());
    // Samples at the cap aren't true distances and enter the shadow as unknown. The factor keeps
    // rounding from letting one pass for a true value.
    const float farthest = *std::max_element(voxels, voxels + grid.count()) * 0.999f;
    const auto growth = static_cast<float>(grid.spacing.x * std::sin(angle));
    const int wide = grid.size[1], high = grid.size[2];
    const auto aside = static_cast<float>(grid.spacing.y), up = static_cast<float>(grid.spacing.z);
    const float ways[2][2]{{0, up}, {aside, std::hypot(aside, up)}};
    std::vector<float> shadow(static_cast<std::size_t>(wide) * high, unknown), next = shadow;
    for (int x = 0; x < grid.size[0] && !job.IsCancelled(); ++x) {
        // Rows read `shadow` and write to `next`, so they don't depend on each other. The swap has
        // to wait until the slice is done.
        ml::alg::parallel_for(high, [&](long z) {
            for (int y = 0; y < wide; ++y) {
                float above = unknown;
                for (long k = std::max(0L, z - 1); k <= std::min(high - 1L, z + 1); ++k)
                    for (int j = std::max(0, y - 1); j <= std::min(wide - 1, y + 1); ++j)
                        above = std::min(above, shadow[j + wide * k] + ways[j != y][k != z]);
                float& voxel = voxels[grid.index(x, y, static_cast<int>(z))];
                // Has to come before the voxel is overwritten: the shadow goes on without the
                // tolerance, which would else add up from slice to slice. With 0.3 above, a growth
                // of 0.02 and a tolerance of 0.1, the shadow goes on at 0.28 or less and the voxel
                // ends at 0.38 or less.
                next[y + wide * z] = std::min(voxel < farthest ? voxel : unknown, above - growth);
                voxel = std::min(voxel, above - growth + tolerance);
            }
        });
        shadow.swap(next);
    }
}

/// Moves the places with an offset of their own, so that the offset of all brings them where they belong.
void ShiftCustomArea(xPolyData* scan, const BlockoutShape& shape) {
    constexpr float Border = 0.5f;  // over which one offset becomes the other
    const ml::rtree::points area(shape.CustomArea);
    scan->ComputeNormals(false);
    const float* const normals = scan->GetPointNormalsPointer();
    const auto points = scan->Points();
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        const auto near = area.closest(points[i], Border * Border);
        if (!near) return;
        // The full shift at a place itself, none at Border. With an offset of 0.1 and a custom one
        // of 0.3, a point on a place moves out by 0.2, and one 0.25 mm away by 0.1.
        const float part = 1 - std::sqrt(near.distance2) / Border;
        points[i] += ml::vec3f(normals + 3 * i) * (part * (shape.CustomOffset - shape.Offset));
    });
    scan->PointsModified();
}

/// Smooths the places where the volume isn't as before.
void SmoothChanges(vtkImageData* volume, vtkImageData* before, int iterations) {
    const auto* const now = static_cast<const float*>(volume->GetScalarPointer());
    const auto* const was = static_cast<const float*>(before->GetScalarPointer());
    std::vector<float> changed(static_cast<std::size_t>(volume->GetNumberOfPoints()));
    for (std::size_t i = 0; i < changed.size(); ++i) changed[i] = std::abs(now[i] - was[i]) > 1e-5f ? 1.f : 0.f;
    xVolumeLibrary::SmoothVolume(volume, iterations, changed.data());
}

}  // namespace

xPolyDataPtr AddWalls(xPolyData* scan, const ml::vec3d& axis, double depth) {
    const ml::vec3f way(axis);
    const auto along = [&way](const ml::vec3f& p) { return dot(p, way); };
    xBoundaryExtrude wall(scan, 0, way.data(), nullptr, 0);
    if (!wall.GetBoundaryPoints() || wall.GetBoundaryPoints()->GetNumberOfPoints() == 0) return nullptr;
    float end = std::numeric_limits<float>::lowest();
    for (vtkIdType i = 0; i < wall.GetBoundaryPoints()->GetNumberOfPoints(); ++i)
        end = std::max(end, along(ml::vec3f(ml::vec3d(wall.GetBoundaryPoints()->GetPoint(i)))));
    const float deepest = along(std::ranges::max(scan->Points(), {}, along));
    // If the border reaches 3 along the axis, the scan 8, and `depth` is 1, the walls get a length
    // of 5 + 1 = 6, which leads to 9.
    wall.Update(std::max(deepest - end, 0.f) + static_cast<float>(depth), nullptr, nullptr, nullptr, nullptr);
    // Left open, it would be closed by a sheet across the tongue.
    const xPolyDataPtr band = MakePolyData(), bottom = MakePolyData();
    wall.Triangulate(band.get(), bottom.get(), nullptr);
    xPolyDataPtr whole = MakePolyData();
    xMeshLibrary::MergePolys({scan, band.get(), bottom.get()}, whole.get(), true, false);
    return whole;
}

namespace {

/// Closes the volume, too.
Result<xPolyDataPtr> TakeSurface(vtkImageData* volume, vtkTransform* place, float offset, Job& job) {
    double range[2];
    volume->GetScalarRange(range);
    // The inside lies below the offset, so the highest value at the volume's ends means outside
    // and closes the surface. This changes the volume; a caller that still needs it hands over a
    // copy.
    xVolumeLibrary::CloseUndercutVolume(volume, range[1], true, true);
    xPolyDataPtr surface = MakePolyData();
    if (const Status made = xVolumeLibrary::MeshVolumeReconstruct(surface.get(), volume, offset, false, nullptr, false,
                                                                  xVolumeLibrary::Inside::Below, job);
        !made)
        return tl::unexpected(made.error());
    surface->TransformPoints(place, false);
    return surface;
}

}  // namespace

Result<xPolyDataPtr> BlockOutUndercuts(xPolyData* scan, const ml::vec3d& direction, const BlockoutShape& shape,
                                       Job& job) {
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The scan has no surface.");
    constexpr float Margin = 2, Height = 10;
    const xPolyDataPtr even = MakePolyData();
    const bool shifts = !shape.CustomArea.empty() && shape.CustomOffset != shape.Offset;
    // Both steps move points, so they work on a copy. From here on `scan` may name that copy,
    // which `even` keeps alive to the end.
    if (shape.Repair > 0 || shifts) {
        xMeshLibrary::CopyMesh(scan, even.get(), false, true);
        scan = even.get();
    }
    if (shape.Repair > 0) ml::vtk::poly::simple_smooth(scan, shape.Repair);
    if (shifts) ShiftCustomArea(scan, shape);
    // The volume ends with the scan where the guide comes from below.
    const float aside = Margin + Height * static_cast<float>(std::tan(shape.Angle));
    // Low and high along x, y and z. An angle of 0.1 gives the sides 2 + 10 * tan(0.1), about 3
    // mm, for fillings that widen.
    const float margins[6]{Margin, 0, aside, aside, aside, aside};
    xVolumeLibrary::UndercutOffset how;
    how.offset = shape.Offset;
    how.margins = margins;
    vtkNew<vtkImageData> volume;
    vtkNew<vtkTransform> place;
    xVolumeLibrary::OffsetOptions distance;
    if (shape.Angle > 0) distance.capVoxels = 10;
    const double room = shape.Tool ? 2 * shape.Tool->Diameter : 1;
    const xPolyDataPtr walled = AddWalls(scan, -ml::normalized(direction), room);
    const auto laid = xVolumeLibrary::MeshVolumeOffsetUndercutDir(walled ? walled.get() : scan, volume, place,
                                                                  &direction.x, how, shape.Spacing, distance, job);
    if (!laid) return tl::unexpected(laid.error());
    if (shape.Angle > 0)
        CastWideningShadow(volume, shape.Retention, shape.Angle, job);
    else
        xVolumeLibrary::Undercut(volume, shape.Retention, false);
    // A cancelled shadow stops halfway without a result that says so, and such a volume must not
    // be used.
    if (job.IsCancelled()) return Cancelled();
    // Smoothing fills what is hollow, but takes nothing off the teeth, nor off their way out.
    vtkNew<vtkImageData> least;
    xVolumeLibrary::CopyVolume(volume, least, false);
    // At a spacing of 0.2, 1 mm gives 5 passes, while 0.05 mm rounds to 0 and leaves out the
    // smoothing.
    if (const int passes = static_cast<int>(std::lround(shape.SmoothDiameter / shape.Spacing)); passes > 0) {
        xVolumeLibrary::SmoothVolume(volume, passes);
        xVolumeLibrary::VolumeMerge(volume, least, false);
    }
    if (shape.Tool) {
        xMillingTool tool = *shape.Tool;
        tool.Axis = -direction;
        vtkNew<vtkImageData> before;
        if (shape.ToolSmoothness > 0) xVolumeLibrary::CopyVolume(volume, before, false);
        // A body may be hollow, as a framework is. What fills it now needs no room for its inner walls.
        xPolyDataPtr filled;
        // No walls means a closed scan. Its surface is taken from a copy, since the volume itself
        // is still to be milled.
        if (!walled) {
            vtkNew<vtkImageData> copy;
            xVolumeLibrary::CopyVolume(volume, copy, false);
            auto outside = TakeSurface(copy, place, 0, job);
            if (!outside) return outside;
            filled = std::move(*outside);
        }
        if (const Status milled =
                tool.MakeRoom(volume, place, filled ? filled.get() : scan, shape.Offset, job, walled.get());
            !milled)
            return tl::unexpected(milled.error());
        if (shape.ToolSmoothness > 0) {
            SmoothChanges(volume, before, shape.ToolSmoothness);
            xVolumeLibrary::VolumeMerge(volume, least, false);
        }
    }
    auto surface = TakeSurface(volume, place, shape.Offset, job);
    if (!surface) return surface;
    // Undercuts left for a click are in the way of lifting anyhow, so that way is cleared only
    // without retention.
    GiveEdgesRoom(surface->get(), scan, shape.Offset, ml::normalized(direction), shape.Retention <= 0, job);
    if (job.IsCancelled()) return Cancelled();
    return surface;
}
