/*
 * Prepares an open mesh for extruding its border. On a working copy it removes the triangles along
 * short tunnels, finds a smooth curve set back from the border, cuts along it and keeps the
 * largest connected piece. The tunnels have to go first, since the curve is found on the mesh that
 * is left. One entry point stops at the curve and the others go on to the cut, while the report
 * records how far the work got.
 */
#include "VexelCAD/library/cut/solids/PrepareExtrudeBoundary.h"

#include <algorithm>
#include <set>

#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/cut/subset_polys.h"
#include "VexelCAD/library/cut/xBoundaryCurveGeodesicClipper.h"
#include "VexelCAD/library/holes/DetectMeshTunnels.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {
namespace {

/// Takes away the triangles along short tunnels.
void OpenTunnels(xPolyData* mesh, TPrepareExtrudeBoundaryResult& result) {
    constexpr float Short = 3;
    TDetectMeshTunnelsParams params;
    params.maxLoopLength = Short;
    TDetectMeshTunnelsResult tunnels;
    result.TunnelDetectionDone = DetectMeshTunnels(mesh, params, tunnels);
    // A failed detection isn't fatal: the mesh stays whole and the caller goes on to the border.
    if (!result.TunnelDetectionDone) return;
    result.NumberOfTunnels = static_cast<int>(tunnels.loops.size());
    std::set<std::pair<long long, long long>> edges;
    for (const TTunnelLoop& loop : tunnels.loops)
        if (loop.length < Short)
            for (const auto& [a, b] : loop.edges) edges.insert(std::minmax(a, b));
    if (edges.empty()) return;
    std::vector<unsigned char> keep;
    // One listed edge is enough to remove a triangle, so those on both sides of a tunnel loop go.
    for (const auto& ids : mesh->Triangles())
        keep.push_back(!edges.contains(std::minmax(ids[0], ids[1])) && !edges.contains(std::minmax(ids[1], ids[2])) &&
                       !edges.contains(std::minmax(ids[2], ids[0])));
    result.NumberOfRemovedFaces = static_cast<int>(std::count(keep.begin(), keep.end(), 0));
    ml::vtk::poly::subset_polys_from_mask(mesh, mesh, keep, false);
}

bool Prepare(xPolyData* mesh, xPolyData* work, xPolyData* curve, const TPrepareExtrudeBoundaryParams& params,
             TPrepareExtrudeBoundaryResult& result) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    CopyMesh(mesh, work, false, false);
    OpenTunnels(work, result);
    xBoundaryCurveGeodesicClipper clipper;
    constexpr int HalfWindow = 3, Iterations = 2, Passes = 2;
    // The clipper is set up with the offset plus two mean edges of the opened mesh: 2.5 and a mean
    // edge of 0.5 give 3.5. The curve is computed only if that succeeds.
    result.BoundaryClipped = clipper.Initialize(work, 2 * MeanEdgeLength(work, false) + params.BoundaryOffset) &&
                             clipper.Compute(params.BoundaryOffset, curve, HalfWindow, Iterations, Passes);
    return result.BoundaryClipped && curve->HasPointsLines();
}

/// The side of the curve with the largest connected piece: only that piece. Null when the curve doesn't cut the mesh.
xPolyDataPtr LargestSide(xPolyData* mesh, xPolyData* curve) {
    std::vector<ml::vec3f> points(curve->Points().begin(), curve->Points().end());
    // The cutter gets a closed loop. The caller has made sure that the curve has points, without
    // which front() would be undefined.
    if (points.front() != points.back()) points.push_back(points.front());
    ml::vtk::poly::curve_cutter cutter;
    if (!cutter.build(mesh, points)) return nullptr;
    xPolyDataPtr largest = MakePolyData();
    for (const auto side : {ml::csg::classification::above, ml::csg::classification::below}) {
        xPolyDataPtr part = MakePolyData(), piece = MakePolyData();
        part->ShallowCopy(cutter.take(side, false).mesh);
        if (!part->HasPolys()) continue;
        ExtractBiggestMesh(part.get(), piece.get(), nullptr, false);
        // Size is the number of triangles, not the area. On a tie the piece above stays, as it is
        // tried first.
        if (piece->GetNumberOfPolys() > largest->GetNumberOfPolys()) largest = std::move(piece);
    }
    return largest;
}

}  // namespace

bool PrepareExtrudeBoundary(xPolyData* mesh, xPolyData* output, const TPrepareExtrudeBoundaryParams& params,
                            TPrepareExtrudeBoundaryResult* result) {
    TPrepareExtrudeBoundaryResult own;
    TPrepareExtrudeBoundaryResult& report = result ? *result : own;
    // The report is cleared before any return, so results of an earlier call never linger.
    report = {};
    if (!output || output == mesh) return false;
    vtkNew<xPolyData> work, curve;
    if (!Prepare(mesh, work, curve, params, report)) return false;
    const xPolyDataPtr trimmed = LargestSide(work, curve);
    // The pointer is null when the cut fails and the mesh may be empty when no piece was found, so
    // both are checked.
    report.MeshCut = trimmed && trimmed->HasPointsPolys();
    if (report.MeshCut) CopyMesh(trimmed.get(), output, false, false);
    return report.MeshCut;
}

bool PrepareExtrudeBoundary(xPolyData* mesh, xPolyData* output) {
    return PrepareExtrudeBoundary(mesh, output, {}, nullptr);
}

bool PrepareExtrudeBoundaryCurve(xPolyData* mesh, xPolyData* curve, const TPrepareExtrudeBoundaryParams& params,
                                 TPrepareExtrudeBoundaryResult* result) {
    TPrepareExtrudeBoundaryResult own;
    TPrepareExtrudeBoundaryResult& report = result ? *result : own;
    report = {};
    if (!curve || curve == mesh) return false;
    // The curve is emptied only after the check that it isn't the mesh itself, which would
    // otherwise lose its contents, and before any step that can fail.
    curve->ResetMesh();
    vtkNew<xPolyData> work;
    return Prepare(mesh, work, curve, params, report);
}

}  // namespace xMeshLibrary
