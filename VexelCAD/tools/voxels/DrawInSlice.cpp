/*
 * Turns a shape drawn in the plane of a slice into a change of a label's voxels that can be undone
 * as one step. DrawInSlice finds the box of voxels near the shape, keeps their old values,
 * combines each voxel's depth with that of the drawn slab, and then rebuilds the surface. The
 * other functions give the plane and axis of a slice, a box along such a plane, and a single CT
 * value.
 */
#include "VexelCAD/tools/voxels/DrawInSlice.h"

#include <vtkPlane.h>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabelUndo.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/volume/interpolate.h"
#include "VexelCAD/tools/voxels/EditVoxels.h"
#include "VexelCAD/tools/voxels/ExtentAround.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;
using ml::vec3f;

ml::frame GetSlicePlane(const xView& slice) {
    const vec3d normal = normalized(vec3d(slice.GetPlane()->GetNormal()));
    // The origin is the plane's point nearest to the world's origin: with a normal along z, planes
    // through (3, 4, 10) and (7, 1, 10) both start at (0, 0, 10).
    return ml::frame::upright(normal * dot(normal, vec3d(slice.GetPlane()->GetOrigin())), normal);
}

ml::box3d GetBoxAlong(const ml::frame& plane, const vec3d& low, const vec3d& high) {
    ml::box3d box;
    // The three bits of i choose the corner: 5 is high x, low y, high z.
    for (int i = 0; i < 8; ++i)
        box.add(plane.In(vec3f(vec3d(i & 1 ? high.x : low.x, i & 2 ? high.y : low.y, i & 4 ? high.z : low.z))));
    return box;
}

int GetSliceAxis(const xView* view) {
    // Counts on the slice modes following each other from Sagittal on, which itself gives 0.
    const int axis = static_cast<int>(view->GetViewMode()) - static_cast<int>(TViewMode::Sagittal);
    return view->IsViewMode3D() || !view->GetPlane() || axis > 2 ? -1 : axis;
}

void ShowInSpace() {
    if (xScene* const scene = xDocumentContext::Get().scene) scene->SceneReset(1, TViewMode::View3D);
}

void DrawInSlice(xVolumeLabel& label, const x2DViewWidget& slice, SliceEdit edit, const PlaneShape& shape,
                 const QString& step, const PlaneShape::Line& around) {
    const ml::frame plane = GetSlicePlane(slice);
    vtkImageData& volume = *label.GetVolume();
    vec3d across;
    label.GetInverseTransform()->TransformVector(plane.z.data(), across.data());
    // How far apart the layers of voxels are that lie along the slice. Those of the CT may be thicker.
    double layer = 0;
    // Voxels of 0.5 x 0.5 x 2 give 2 for a slice across z, and about 1.77 for one tilted halfway
    // between x and z.
    for (int axis = 0; axis < 3; ++axis) layer += std::abs(across[axis]) * volume.GetSpacing()[axis];
    const double thick = std::max(slice.GetSliceSpacing(), layer);
    // With slices and layers 1 apart this is 0.51 for Replace and 0.75 otherwise. A layer midway
    // between two slices, 0.5 away, is still changed, and the next one at 1 lies outside.
    const double half = thick / 2 + (edit == SliceEdit::Replace ? 0.01 : 0.25) * layer;
    const double reach = half + 2 * label.GetMaxSpacing();

    std::vector<vec3f> places;
    const auto add = [&](const PlaneShape::Line& line) {
        for (const vec3d& p : line) {
            vec3f& place = places.emplace_back(plane.Out(p));
            label.GetInverseTransform()->TransformPoint(place.data(), place.data());
        }
    };
    // If places are given, they alone set the box, and voxels outside it stay as they are whatever
    // the shape covers.
    add(around);
    if (around.empty())
        for (const PlaneShape::Line& line : shape.GetLines()) add(line);
    const VoxelExtent extent = ExtentAround(volume, places, reach);
    if (extent.IsEmpty()) return;

    const PlaneDepths depths(shape, reach, label.GetMinSpacing() / 2);
    auto record = std::make_unique<xVolumeLabelPartModifyUndo>(&label);
    // Has to come before EditVoxels, which writes over the values that undo needs.
    record->Keep(extent);
    EditVoxels(label, volume, extent, [&](const vec3d& place, double depth) {
        const vec3d at = plane.In(vec3f(place));
        // The slab is the overlap of the outline and the slice's thickness, hence the smaller
        // depth. Add takes the larger of old and drawn, so -2 and 1 give 1; Remove takes the
        // smaller of old and negated drawn, so 3 and 1 give -1.
        const double within = half - std::abs(at.z), beside = depths.At(at.x, at.y), drawn = std::min(beside, within);
        if (edit == SliceEdit::Replace) return within > 0 ? std::clamp(beside, -reach, label.GetMaxSpacing()) : depth;
        return edit == SliceEdit::Add ? std::max(depth, drawn) : std::min(depth, -drawn);
    });
    label.ApplyVolumeMask(extent);
    if (!record->Finish()) return;
    xDocument::GetUndoManager()->PushPop(&label, std::move(record), step, TUndoEvent::Refresh);
    // Asked before Reconstruct, which gives the mesh its points.
    const bool first = !label.GetMesh()->HasPointsPolys();
    label.Reconstruct();
    if (first) ShowInSpace();
    xDocument::GetDocumentState()->SceneRefresh();
}

std::optional<double> GetCtValue(vtkImageData* ct, const vec3d& place) {
    const ml::voxel::grid grid(ct);
    for (int axis = 0; axis < 3; ++axis) {
        const double at = (place[axis] - grid.origin[axis]) / grid.spacing[axis];
        // Written as a negation so that a NaN is refused too. With 100 voxels on an axis, 0 to 99
        // is accepted, both ends included.
        if (!(at >= 0 && at <= grid.size[axis] - 1)) return {};
    }
    std::optional<double> value;
    xUtil::ExecuteOnCastScalarPointer(
        [&](const auto* voxels) { value = ml::voxel::interpolate(grid, voxels, place, 0); }, ct);
    return value;
}
