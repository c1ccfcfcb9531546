/*
 * Fills volumes with distances to a mesh, and makes offset surfaces from such distances. Three
 * overloads deliver a volume: laid out around the mesh, laid out along the mesh's own axes, or
 * laid out by the caller. The fourth replaces the mesh itself: it works on a copy in a box frame,
 * either fills a whole volume, when there are weights, or measures a thin band and refines the
 * points, and then leads the result back. Work goes through Run, which decides whose job reports
 * and cancels, and outputs are written after the last step that can fail.
 */
#include "VexelCAD/library/volume/MeshVolumeOffset.h"

#include <vtkTransform.h>

#include "VexelCAD/library/boolean/mend.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/ValidPlaces.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/AllocateVolume.h"
#include "VexelCAD/library/volume/MeshReconstruct.h"
#include "VexelCAD/library/volume/VolumeGeometry.h"
#include "VexelCAD/library/volume/box_frame.h"
#include "VexelCAD/library/volume/crease_finisher.h"
#include "VexelCAD/library/volume/creases.h"
#include "VexelCAD/library/volume/distance_band.h"
#include "VexelCAD/library/volume/lids.h"
#include "VexelCAD/library/volume/unfold.h"
#include "foundation/jobs/RunWithProgress.h"

namespace xVolumeLibrary {
namespace {

tl::unexpected<Failure> EmptyMesh() {
    return Fail(Failure::Kind::BadInput, "The mesh has no triangles");
}

template <class Work>
auto Run(const OffsetOptions& options, Job& job, Work&& work) {
    // With a title, the work gets the job of the progress window, not the caller's. So the code
    // inside has to ask the job it is handed; one that looked at the outer `job` would miss the
    // window's cancel button.
    return options.title.empty() ? work(job) : RunWithProgress(options.title, work, {.delayed = false});
}

Status FillDistances(xPolyData* mesh, vtkImageData* volume, double cap, bool signedDistance,
                     const OffsetOptions& options, Job& job) {
    // The map writes into the scalars that `volume` has already, so these must be allocated, and
    // in the type that is wanted. Update returns nothing; a failure or a cancel shows in the
    // status afterwards.
    vtkNew<xDistanceMap> map;
    map->SetAllocatedOutput(volume, cap);
    map->SetUseSignedDistance(signedDistance);
    map->CappingOff();
    map->SetOutputScalarType(volume->GetScalarType());
    map->SetCapValue(cap);
    map->SetInputData(mesh);
    map->m_weightFunction = options.weight;
    map->m_startFunction = options.weightStart;
    map->SetJob(&job);
    map->Update();
    return map->GetStatus();
}

/// A copy whose points another thread may move, with its weights.
xPolyDataPtr Copy(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    xMeshLibrary::CopyMesh(mesh, copy.get(), false, true);
    return copy;
}

/// As many voxels along the longest side in the frame as make them as large as `samples` of them outside of it: a body
/// that lies askew is longer than its box.
int SamplesWithin(vtkPolyData* framed, vtkPolyData* mesh, float offset, const float* margins, int samples) {
    // Both layouts are made just to learn their voxel sizes. If 105 samples give voxels of 1.0
    // around the mesh as it lies but of 1.2 in the frame, the 100 inside the border become 120,
    // and the result is 125.
    vtkNew<vtkImageData> box;
    const double asked = LayOutMeshVolumeOffset(mesh, box, offset, margins, samples).first;
    const double framedVoxel = LayOutMeshVolumeOffset(framed, box, offset, margins, samples).first;
    constexpr int Border = 5;
    // No sensible ratio can be had from a mesh without size, nor from samples that the border uses
    // up.
    if (!(asked > 0) || samples <= Border + 1) return samples;
    // The small amount taken off keeps rounding noise in the ratio from adding a voxel:
    // 100.0000001 still gives 100.
    return Border + std::max(2, static_cast<int>(std::ceil((samples - Border) * framedVoxel / asked - 1e-3)));
}

/// A copy of what the mesh is meant to enclose: neither fins nor walls within a body have an offset of their own. What
/// can't be mended is taken as it is.
xPolyDataPtr CopyOfBody(xPolyData* mesh, Job& job) {
    // The result is copied even when mending worked, as the caller goes on to move the points.
    const auto mended = ml::csg::mend(mesh, job);
    return Copy(mended && *mended ? mended->get() : mesh);
}

/// Moves each point to where its distance to the mesh is exact, and writes in which direction it grows there.
void Refine(xPolyData* surface, const ml::rtree::triangles& tree, float distance, float voxel, const Job& job,
            std::span<ml::vec3f> directions) {
    // Works without signs: `distance` must be the absolute one, and each point stays on the side
    // of the mesh where it lies, as it's moved along the line from its nearest place on the mesh.
    // Each task writes only its own point and direction.
    const auto points = surface->Points();
    // The points should lie within a voxel of the right distance already, so the search needn't
    // reach farther than this.
    const float far = distance + voxel;
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            if (i % 256 == 0 && job.IsCancelled()) return;
            ml::vec3f p = points[i];
            for (int round = 0; round < 4; ++round) {
                const auto nearest = tree.closest(p, far * far);
                const float away = std::sqrt(nearest.distance2), error = std::abs(away - distance);
                // On the mesh itself there is no direction to go, and the division below would be
                // by 0.
                if (!nearest || away == 0) break;
                directions[i] = (p - nearest.point) / away;
                if (error > voxel || error < voxel / 500) break;
                // With a voxel of 1 and a distance of 5, a point 5.3 away is moved by 0.3 and
                // measured again, since another triangle may be nearest now. One that is 5.03 away
                // is moved too, but its error is below 0.05, so that was the last round.
                p = nearest.point + directions[i] * distance;
                if (error < voxel / 20) break;  // what is nearest hardly changes any more
            }
            // Several rounds can add up to a long way, for instance near a crease. A point that
            // would end a voxel or more from its start keeps its old place, so that triangles
            // don't fold over.
            if (ml::distance(p, points[i]) < voxel) points[i] = p;
        },
        256);
    surface->PointsModified();
}

/// The surface at a distance from the mesh, through a thin layer of voxels around it.
Result<xPolyDataPtr> OffsetSurface(xPolyData* mesh, vtkImageData* layout, const ml::voxel::box_frame& frame,
                                   float distance, bool signedDistance, Job& job) {
    // `layout` only tells where the voxels lie; its scalars aren't read. The mesh must be in the
    // frame already, and so is the surface that comes back.
    const ml::voxel::grid grid(layout);
    const auto tree = mesh->polygon_tree();
    const auto proceed = [&](double done) {
        job.Report(done);
        return !job.IsCancelled();
    };
    const auto band = ml::voxel::distance_band::measure_around(
        grid, {*tree, mesh->Points(), mesh->Triangles(), signedDistance}, distance, proceed);
    // The measuring stops when `proceed` returns false, which it does after a cancel.
    if (!band) return Cancelled();
    xPolyDataPtr surface = MakePolyData();
    band->extract(distance, surface.get());
    if (!surface->HasPolys()) return Fail(Failure::Kind::NoResult, "The mesh has no surface at this distance");
    const auto voxel = static_cast<float>(GetMaxSpacing(layout));
    // With a voxel of 0.4 this holds up to a distance of 0.1. The surface goes back as extracted,
    // without refined points or sharpened creases.
    if (std::abs(distance) <= voxel / 4) return surface;  // the two sides of the mesh can't be told apart
    // The places before refining are copied now, because Refine and the sharpening overwrite them
    // and the finisher is given both.
    const std::vector<ml::vec3f> plain(surface->Points().begin(), surface->Points().end());
    ml::buffer<ml::vec3f> directions(surface->GetNumberOfPoints());
    Refine(surface.get(), *tree, std::abs(distance), voxel, job, directions);
    if (job.IsCancelled()) return Cancelled();
    ml::voxel::sharpen_creases(surface->Points(), directions, surface->Triangles(), *tree, std::abs(distance), voxel);
    const ml::voxel::crease_finisher finish{plain, directions, *tree, grid, frame, distance, voxel};
    if (!finish.run(surface->Points(), surface->Triangles(), job)) return Cancelled();
    // Points and triangles were handed out as spans and changed behind the mesh's back, so it has
    // to be told.
    surface->PointsModified();
    surface->PolysModified();
    return surface;
}

}  // namespace

Result<VolumeCap> MeshVolumeOffset(xPolyData* mesh, vtkImageData* volume, float offset, bool signedDistance,
                                   const float* margins, int samples, const OffsetOptions& options, Job& job,
                                   const double* bounds) {
    if (!mesh || !mesh->HasPointsPolys()) return EmptyMesh();
    return Run(options, job, [&](Job& running) -> Result<VolumeCap> {
        // Filled on the side, so that `volume` changes only on success.
        vtkNew<vtkImageData> filled;
        const auto [spacing, side] = AllocateMeshVolumeOffset(mesh, filled, offset, margins, samples, bounds);
        // Written with a negation so that a NaN fails as well.
        if (!(spacing > 0)) return Fail(Failure::Kind::BadInput, "The mesh has no size");
        // With 4 cap voxels, a spacing of 0.5 and an offset of -3 the cap is 2 + 3 = 5. If the
        // longest side is 50, the result is the pair 0.1 and 5.
        const double cap = options.capVoxels * spacing + std::abs(offset);
        if (Status s = FillDistances(mesh, filled, cap, signedDistance, options, running); !s)
            return tl::unexpected(s.error());
        volume->ShallowCopy(filled);
        return VolumeCap(cap / side, cap);
    });
}

Result<VolumeCap> MeshVolumeOffset(xPolyData* mesh, vtkImageData* volume, float offset, bool signedDistance,
                                   float margin, int samples, const OffsetOptions& options, Job& job,
                                   vtkTransform* box) {
    const float margins[6]{margin, margin, margin, margin, margin, margin};
    // An empty mesh goes this way too, since no frame can be fitted to it; the overload above
    // reports the failure.
    if (!box || !mesh || !mesh->HasPointsPolys())
        return MeshVolumeOffset(mesh, volume, offset, signedDistance, margins, samples, options, job);
    const xPolyDataPtr turned = Copy(mesh);
    const ml::voxel::box_frame frame(mesh->Points());
    frame.enter(turned.get());
    const auto cap = MeshVolumeOffset(turned.get(), volume, offset, signedDistance, margins, samples, options, job);
    // `box` is written last, so it keeps its old value when the filling fails.
    if (cap) frame.write(box);
    return cap;
}

Result<VolumeCap> MeshVolumeOffset(vtkImageData* volume, vtkTransform* place, xPolyData* mesh, float offset,
                                   bool signedDistance, const OffsetOptions& options, Job& job) {
    if (!mesh || !mesh->HasPointsPolys()) return EmptyMesh();
    if (volume->GetNumberOfPoints() <= 0) return Fail(Failure::Kind::BadInput, "The volume has no voxels");
    xPolyDataPtr moved;
    if (place) {
        // `place` leads from the volume to the mesh, so the mesh has to go the opposite way. That
        // is done to a copy, which must live until the work below has ended, as `mesh` points to
        // it from here on.
        moved = Copy(mesh);
        moved->TransformPoints(place, true);
        mesh = moved.get();
    }
    double side = 0, voxel = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const int size = volume->GetDimensions()[axis];
        const double extent = (size - 1) * volume->GetSpacing()[axis];
        side = std::max(side, extent);
        // The extent runs between the centres of the outer voxels: 101 voxels at a spacing of 0.5
        // span 50, and the voxel counts as 50 / 101. An axis with a single voxel adds nothing.
        voxel = std::max(voxel, extent / size);
    }
    const double cap = options.capVoxels * voxel + std::abs(offset);
    return Run(options, job, [&](Job& running) -> Result<VolumeCap> {
        vtkNew<vtkImageData> filled;
        AllocateImageData(volume, filled);
        if (Status s = FillDistances(mesh, filled, cap, signedDistance, options, running); !s)
            return tl::unexpected(s.error());
        // Only the scalars are taken over, as the layout is the caller's.
        volume->GetPointData()->SetScalars(filled->GetPointData()->GetScalars());
        return VolumeCap(cap / side, cap);
    });
}

Result<VolumeCap> MeshVolumeOffset(xPolyData* mesh, float offset, bool signedDistance, float margin, bool decimate,
                                   int samples, bool keepAll, const OffsetOptions& options, Job& job) {
    if (!mesh || !mesh->HasPointsPolys()) return EmptyMesh();
    if (!ml::have_valid_places(mesh->Points()))
        return Fail(Failure::Kind::BadInput, "Some points of the mesh have no valid place");
    return Run(options, job, [&](Job& running) -> Result<VolumeCap> {
        const bool weighted = options.weight || mesh->GetPointData()->HasArray("Weights");
        // Mending is for signed distances without weights; in the other cases the mesh is taken as
        // it is. Either way `source` is a copy, which the frame and the lids may change while
        // `mesh` stays whole until the end.
        const xPolyDataPtr source = signedDistance && !weighted ? CopyOfBody(mesh, running) : Copy(mesh);
        if (running.IsCancelled()) return Cancelled();
        const ml::voxel::box_frame frame(source->Points());
        frame.enter(source.get());
        if (signedDistance) {
            // Closed for good, so that the surface can be measured against its lids too.
            std::vector<ml::triangle_ids> closed = ml::voxel::lids(source->Points(), source->Triangles());
            if (!closed.empty()) {
                // The mesh's own triangles keep their ids, and the lids follow after them.
                closed.insert(closed.begin(), source->Triangles().begin(), source->Triangles().end());
                source->SetPolys(ml::vtk::memory::make_polys(closed));
            }
        }
        const float margins[6]{margin, margin, margin, margin, margin, margin};
        // Compared with the untouched mesh, so that `samples` means the same voxel size whether or
        // not the body lies askew.
        const int voxels = SamplesWithin(source.get(), mesh, offset, margins, samples);
        vtkNew<vtkImageData> volume;
        const auto [spacing, side] = LayOutMeshVolumeOffset(source.get(), volume, offset, margins, voxels);
        if (!(spacing > 0)) return Fail(Failure::Kind::BadInput, "The mesh has no size");
        const double cap = options.capVoxels * spacing + std::abs(offset);
        // Unsigned distances don't fall below 0, so a surface closer than a voxel could slip
        // between the samples. With a spacing of 0.5, an offset of 0.1 is raised to 0.5.
        const float distance = signedDistance ? offset : std::max(static_cast<float>(spacing), offset);

        xPolyDataPtr surface;
        if (weighted) {
            // Weights are smoothed across the whole volume.
            OffsetOptions inner = options;
            // This already runs within Run, and a title would open a second progress window inside
            // the first.
            inner.title.clear();
            const auto filled =
                MeshVolumeOffset(source.get(), volume, offset, signedDistance, margin, voxels, inner, running);
            if (!filled) return filled;
            // MeshVolumeReconstruct takes its target for the reduction from the mesh that it
            // replaces, so it's given a copy with the source's triangles rather than an empty one.
            surface = Copy(source.get());
            const Status built = MeshVolumeReconstruct(surface.get(), volume, distance, decimate, nullptr, keepAll,
                                                       Inside::Below, running);
            if (!built) return tl::unexpected(built.error());
        } else {
            auto built = OffsetSurface(source.get(), volume, frame, distance, signedDistance, running);
            if (!built) return tl::unexpected(built.error());
            surface = std::move(*built);
            if (Status s =
                    FinishSurface(surface.get(), source->GetNumberOfPolys(), decimate, nullptr, keepAll, running);
                !s)
                return tl::unexpected(s.error());
        }
        if (running.IsCancelled()) return Cancelled();
        frame.leave(surface.get());
        ml::voxel::unfold(surface.get(), running);
        // The last chance to cancel; `mesh` is untouched up to here.
        if (running.IsCancelled()) return Cancelled();
        mesh->ShallowCopy(surface.get());
        return VolumeCap(cap / side, cap);
    });
}

}  // namespace xVolumeLibrary
