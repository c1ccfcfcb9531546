/*
 * Finds the flat face at the base level from the triangles whose corners all lie on it, and rounds
 * the mesh along that face's border. The result counts only if it is closed, doesn't cut itself
 * and has as many regions as before; otherwise the caller gets a copy of the base, and no error.
 */
#include "VexelCAD/library/stackedguides/RoundLowerEdge.h"

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/remesh/patches/RoundMeshAlongCurves.h"

using ml::vec3d;
using ml::vec3f;

xPolyDataPtr stacked::RoundLowerEdge(xPolyData* base, const GuideLevels& levels, Job& job) {
    constexpr double Flat = 0.002;
    constexpr float Radius = 0.25f;
    const auto points = base->Points();
    const auto isLow = [&](long long id) {
        return std::abs(dot(vec3d(points[id]) - levels.Reduction.origin, levels.Reduction.z) - levels.Base) < Flat;
    };
    std::vector<ml::triangle_ids> face;
    for (const auto& corners : base->Triangles())
        if (std::ranges::all_of(corners, isLow)) face.push_back(corners);
    xPolyDataPtr rounded = MakePolyData();
    rounded->ShallowCopy(base);
    if (face.empty()) return rounded;
    std::vector<xPolyDataPtr> border;
    xMeshLibrary::BoundaryEdges(MakeMesh(points, face).get(), border);
    if (xMeshLibrary::RoundMeshAlongCurves(rounded.get(), border, Radius, nullptr, nullptr, job) &&
        xMeshLibrary::IsMeshClosed(rounded.get()) && !xMeshLibrary::IsSelfIntersecting(rounded.get(), job) &&
        rounded->GetNumberOfRegions() == base->GetNumberOfRegions())
        return rounded;
    // The attempt may have changed the copy already, so it is taken from the base anew.
    rounded->ShallowCopy(base);
    return rounded;
}
