/*
 * Cuts a strip around the curves out of the mesh, remeshes and smooths it, and sews it back or
 * hands it over apart. The work is done on two separate meshes, strip and rest, and the input is
 * written only once cutting and smoothing have succeeded. The strip's border is held throughout,
 * because the sewing needs its points at the same coordinates as those of the rest.
 */
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"

#include <array>
#include <limits>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/cut/ExtractMeshInsideTubes.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/remesh/point_union.h"
#include "VexelCAD/library/remesh/remesh.h"

namespace xMeshLibrary {
namespace {

using ml::csg::remesh_operation_t;

/// Meshes the strip finely and smooths it; its border stays.
Status Smooth(xPolyData* strip, float radius, Job& job) {
    constexpr std::array Steps{remesh_operation_t::split_long_edges, remesh_operation_t::collapse_short_edges,
                               remesh_operation_t::flip_edges, remesh_operation_t::smooth_laplacian};
    // For a radius of 0.2 the target is 0.05, about eight edges across a flat strip 0.4 wide.
    const ml::csg::remesh_parameters parameters{.iterations = 3,
                                                .target_edge_length = 0.25f * radius,
                                                .relaxation_iterations = 10,
                                                .relaxation_factor = 0.1f,
                                                .flags = 7};
    std::vector<unsigned char> mask;
    FillBorderProtection(strip, mask);
    // The first division has a cap: a radius of 1 gives 0.15 here, though the remeshing then aims
    // at 0.25.
    Status status = ml::vtk::poly::subdivide_half_edges(strip, strip, mask, std::min(0.25f * radius, 0.15f));
    for (int round = 0; status && round < 2; ++round) {
        status = ml::vtk::poly::remesh(strip, strip, mask, Steps, parameters, false, job);
        if (status) SmoothMesh(strip, true, false, false, 5, 1, mask);
    }
    return status;
}

}  // namespace

Status RoundMeshAlongCurves(xPolyData* mesh, const std::vector<xPolyDataPtr>& curves, float radius, xPolyData* protect,
                            xPolyData* patch, Job& job) {
    // The negated comparison also stops a radius that is not a number. Having nothing to do counts
    // as success.
    if (!mesh || !mesh->HasPointsPolys() || !(radius >= std::numeric_limits<float>::epsilon()) || curves.empty())
        return {};
    std::vector<xPolyData*> list;
    for (const xPolyDataPtr& curve : curves) list.push_back(curve.get());
    const xPolyDataPtr strip = MakePolyData(), rest = MakePolyData();
    if (Status cut = ExtractMeshInsideTubes(mesh, list, strip.get(), radius, false, rest.get(), protect); !cut)
        return cut;
    if (strip->HasPointsPolys())
        if (Status smoothed = Smooth(strip.get(), radius, job); !smoothed) return smoothed;
    // With a patch both meshes are written even if the strip is empty; without one, an empty strip
    // leaves the mesh untouched.
    if (patch) {
        CopyMesh(strip.get(), patch, false, false);
        CopyMesh(rest.get(), mesh, false, false);
    } else if (strip->HasPointsPolys()) {
        ml::vtk::poly::unique_point_union(rest.get(), strip.get(), mesh);
    }
    return {};
}

Status RoundMeshAlongCurves(xPolyData* mesh, xPolyData* curves, float radius, xPolyData* protect, xPolyData* patch,
                            Job& job) {
    // Null curves leave the list empty, which the other overload takes as nothing to do.
    std::vector<xPolyDataPtr> list;
    if (curves) ExtractCurves(curves, list);
    return RoundMeshAlongCurves(mesh, list, radius, protect, patch, job);
}

}  // namespace xMeshLibrary
