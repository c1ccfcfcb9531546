/*
 * Cuts a scan along the zero level of per-point tooth values and keeps one side: a single tooth's
 * crown, or what is left without the teeth. The crown is then closed and smoothed along its former
 * rim, while the gingiva stays open and only loses small pieces. Failures travel back as results,
 * and the first one ends the work.
 */
#include "VexelCAD/library/segmentation/ExtractCrown.h"

#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/segmentation/ToothBorders.h"

using ml::vec3f;

namespace {

Result<xPolyDataPtr> Cut(xPolyData* scan, const std::vector<float>& values, ml::csg::classification side) {
    if (values.empty()) return Fail(Failure::Kind::BadInput, "The teeth were marked on another scan.");
    ml::vtk::poly::scalar_cutter cutter;
    if (const Status cut = cutter.build(scan, std::span<const float>(values), 0); !cut)
        return tl::unexpected(cut.error());
    xPolyDataPtr part = MakePolyData();
    // The side is checked before it is taken out of the cutter, and a part without points or
    // triangles counts as not found.
    if (cutter.empty(side) || !part->Adopt(cutter.take(side, false).mesh) || !part->HasPointsPolys())
        return Fail(Failure::Kind::NotFound, "The scan has no such part.");
    return part;
}

/// As the surface bends around; where it is too rough for that, with a taut skin.
Status Close(xPolyData* crown, Job& job) {
    constexpr float edge = 0.1f, coarse = 0.3f;
    Status closed = xMeshLibrary::FillAllHoles(crown, {.edgeLength = edge}, job);
    // Tries the taut skin at 0.1 and then at 0.3, each only if everything before it failed. After
    // a cancel no further attempt starts, and the last failure is returned.
    for (const float length : {edge, coarse})
        if (!closed && !job.IsCancelled())
            closed = xMeshLibrary::FillAllHoles(crown, {.edgeLength = length, .taut = true}, job);
    return closed;
}

/// Where a neighbour touched, the scan ends in a ragged rim that stands out.
void SmoothAlong(const std::vector<vec3f>& rims, xPolyData* mesh) {
    constexpr float reach = 1, third = reach / 3;  // mm
    const ml::rtree::points tree(rims);
    const auto points = mesh->Points();
    std::vector<float> held(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        const auto near = tree.closest(points[i], reach * reach);
        // Rises from 0 on a rim point to 0.39 at a third of the reach, 0.86 at two thirds and 0.99
        // at its end, so the step to 1 beyond is hardly noticeable.
        held[i] = near ? 1 - std::exp(-near.distance2 / (2 * third * third)) : 1;
    });
    xMeshLibrary::SmoothMeshPoints(mesh, held.data(), 50, 1);
}

}  // namespace

Result<xPolyDataPtr> ExtractCrown(xPolyData* scan, const ToothLabels& labels, int tooth, Job& job) {
    auto crown = Cut(scan, FindToothInside(scan, labels, tooth), ml::csg::classification::above);
    if (!crown) return crown;
    xMeshLibrary::ExtractBiggestMesh(crown->get(), crown->get(), nullptr, false);
    xMeshLibrary::ForceUniqueBoundaryVertex(crown->get());
    // Collected before the holes are closed, since the boundary edges are gone afterwards.
    // Positions are kept rather than point numbers, so they stay usable when the mesh is rebuilt.
    std::vector<vec3f> rims;
    const auto points = (*crown)->Points();
    for (const auto& [a, b] :
         ml::topology::compute_boundary_edges((*crown)->Triangles(), *(*crown)->point_poly_connectivity()))
        rims.push_back(points[a]);
    if (const Status closed = Close(crown->get(), job); !closed) return tl::unexpected(closed.error());
    // Where the border touched itself, a shell of its own may have been closed.
    xMeshLibrary::ExtractBiggestMesh(crown->get(), crown->get(), nullptr, false);
    SmoothAlong(rims, crown->get());
    (*crown)->ComputeNormals(false);
    return crown;
}

Result<xPolyDataPtr> ExtractGingiva(xPolyData* scan, const ToothLabels& labels) {
    // With the teeth united, one cut serves for all of them, and the side below zero is what lies
    // outside.
    auto gingiva = Cut(scan, FindToothInside(scan, UniteTeeth(labels), 1), ml::csg::classification::below);
    if (!gingiva) return gingiva;
    // More than one piece may remain here, whereas the crown keeps only its biggest.
    xMeshLibrary::RemoveSmallConnectedComponents(gingiva->get(), 0.01f);
    (*gingiva)->ComputeNormals(false);
    return gingiva;
}
