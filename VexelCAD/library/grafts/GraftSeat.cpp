/*
 * Makes the surface on which a graft rests, and finds the part of it over a given area.
 * MakeGraftSeat works in a volume of distances to the bone: it shifts them by the gap, fills
 * narrow hollows and undercuts, and meshes the level 0. The volume is turned to the insertion
 * direction, and the mesh is turned back at the end. FindOnSeat goes by distances on the points of
 * the finished seat: negative over the area, positive elsewhere, evened out and cut at 0.
 */
#include "VexelCAD/library/grafts/GraftSeat.h"

#include <vtkImageData.h>
#include <vtkTransform.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/envelopes/CloseUndercutVolume.h"
#include "VexelCAD/library/guides/Blockout.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/CopyVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/UndercutDirection.h"
#include "VexelCAD/library/volume/VolumeValues.h"

using ml::vec3f;

namespace {

/// The radius of what is bridged.
constexpr float Socket = 6;

/// Fills hollows of a solid in which no ball of this radius fits. Distances, below 0 inside, have to reach that far.
Status FillHollows(vtkImageData* solid, float ball, Job& job) {
    // The solid is grown by the ball and then shrunk by the same amount. Open faces come back to
    // where they were, but a hollow that closed while growing stays closed.
    const xPolyDataPtr grown = MakePolyData();
    xVolumeLibrary::MeshReconstruct(solid, ball, grown.get(), xVolumeLibrary::Inside::Below);
    // No surface lies at that distance, so there is nothing to shrink back and the solid stays as
    // it is.
    if (!grown->HasPointsPolys()) return {};
    vtkNew<vtkImageData> back;
    xVolumeLibrary::CopyVolume(solid, back, false);
    if (const auto laid = xVolumeLibrary::MeshVolumeOffset(back, nullptr, grown.get(), ball, false, {}, job); !laid)
        return tl::unexpected(laid.error());
    auto* const voxels = static_cast<float*>(solid->GetScalarPointer());
    const auto* const depths = static_cast<const float*>(back->GetScalarPointer());
    ml::alg::parallel_for(solid->GetNumberOfPoints(), [&](long i) {
        // Only voxels within the grown surface count, since the distance to it rises on its outer
        // side too. With a ball of 6, a voxel 1 mm off a flat face lies 5 mm deep and keeps min(1,
        // 6 - 5) = 1; one in a narrow socket, 4 mm from the walls but 7 mm deep, gets min(4, 6 -
        // 7) = -1 and becomes solid.
        if (voxels[i] < ball) voxels[i] = std::min(voxels[i], ball - depths[i]);
    });
    return {};
}

}  // namespace

Result<xPolyDataPtr> MakeGraftSeat(xPolyData* bone, xPolyData* area, float gap, Job& job) {
    constexpr float Room = 8;  // around the area; its underside doesn't count as near the bone
    constexpr double Voxel = 0.25, Most = 400;
    const auto way = crowns::FindInsertionDirection(area, {}, job);
    if (!way) return tl::unexpected(way.error());
    const xPolyDataPtr there = MakePolyData(), covered = MakePolyData();
    const xPolyDataPtr walled = AddWalls(bone, -ml::vec3d(*way), Room);
    // Copies are turned, so the caller's bone and area stay where they are.
    there->DeepCopy(walled ? walled.get() : bone);
    covered->DeepCopy(area);
    vtkNew<vtkTransform> place;
    xVolumeLibrary::UndercutDirTransform(covered.get(), place.Get(), way->data());
    there->TransformPoints(place, false);
    covered->TransformPoints(place, false);
    double bounds[6];
    covered->GetBounds(bounds);
    // An area 30 mm long gives 46 mm and 184 samples; from 84 mm on the limit of 400 holds and the
    // voxels grow.
    const double longest = std::max({bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]}) + 2 * Room;
    const float margins[6]{Room, Room, Room, Room, Room, Room};
    vtkNew<vtkImageData> volume;
    // Distances reach the gap farther than the socket radius, because the gap is subtracted next
    // and FillHollows still needs the full radius.
    const auto laid =
        xVolumeLibrary::MeshVolumeOffset(there.get(), volume, gap + Socket, true, margins,
                                         static_cast<int>(std::min(Most, longest / Voxel)), {}, job, bounds);
    if (!laid) return tl::unexpected(laid.error());
    auto* const voxels = static_cast<float*>(volume->GetScalarPointer());
    ml::alg::parallel_for(volume->GetNumberOfPoints(), [&](long i) { voxels[i] -= gap; });
    if (const Status filled = FillHollows(volume, Socket, job); !filled) return tl::unexpected(filled.error());
    xVolumeLibrary::Undercut(volume, 0, false);
    xVolumeLibrary::CloseUndercutVolume(volume, Socket, true, true);
    xPolyDataPtr seat = MakePolyData();
    if (const Status made = xVolumeLibrary::MeshVolumeReconstruct(seat.get(), volume, 0, false, nullptr, false,
                                                                  xVolumeLibrary::Inside::Below, job);
        !made)
        return tl::unexpected(made.error());
    seat->TransformPoints(place, true);
    return seat;
}

std::shared_ptr<xPolyData> FindOnSeat(xPolyData* seat, xPolyData* bone, xPolyData* area) {
    constexpr float Touch = 1e-2f, Notch = 0.5f;  // where the area ends in a hollow, the seat goes on over it
    constexpr int Smooth = 20;
    std::vector<std::pair<int, int>> edges;
    xMeshLibrary::BoundaryEdges(area, edges);
    std::vector<vec3f> border;
    for (const auto& [a, b] : edges) border.push_back((area->Points()[a] + area->Points()[b]) / 2.f);
    const std::shared_ptr<xPolyData> found = MakePolyData();
    // A closed area has no border to measure from; the empty mesh tells the caller so.
    if (border.empty()) return found;
    const ml::rtree::points line(border);
    const auto own = area->polygon_tree(), all = bone->polygon_tree();
    const auto points = seat->Points();
    std::vector<float> away(points.size()), next(points.size());
    ml::alg::parallel_for(std::ssize(points), [&](long i) {
        const float height = std::sqrt(all->closest(points[i]).distance2);
        // A point belongs to the area when the bone nearest to it does, with some slack that grows
        // with the height. At 0.1 mm over the bone the area may be 0.16 mm away, at 3 mm over a
        // bridged socket 3.51 mm. Points as high as the socket radius or higher, such as those on
        // the underside, are never inside.
        const bool inside = height < Socket &&
                            std::sqrt(own->closest(points[i]).distance2) < height + std::min(height / 2, Notch) + Touch;
        const float distance = std::sqrt(line.closest(points[i]).distance2);
        away[i] = inside ? -distance : distance;
    });
    const auto around = seat->point_point_connectivity();
    // Each pass averages a point with its neighbours, which straightens a jagged border. Results
    // go to a second array, so that no thread reads a value already changed in this pass.
    for (int pass = 0; pass < Smooth; ++pass, away.swap(next))
        ml::alg::parallel_for(std::ssize(points), [&](long i) {
            float sum = away[i];
            for (const auto other : (*around)[i]) sum += away[other];
            next[i] = sum / static_cast<float>(std::ssize((*around)[i]) + 1);
        });
    ml::vtk::poly::scalar_cutter cutter;
    const xPolyDataPtr pieces = MakePolyData();
    // Islands that the slack let in are dropped with all but the biggest piece. If the cut fails,
    // the result stays empty.
    if (cutter.build<float>(seat, away, 0) && pieces->Adopt(cutter.take(ml::csg::classification::below, false).mesh))
        xMeshLibrary::ExtractBiggestMesh(pieces.get(), found.get(), nullptr, false);
    return found;
}
