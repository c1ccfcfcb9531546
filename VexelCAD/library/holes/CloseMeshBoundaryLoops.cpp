/*
 * Closes the holes of a mesh and finds the rim nearest to a place. Closing works on a copy, so the
 * input stays as it was: the mode chooses between FillAllHoles and flat lids, which are made rim
 * by rim and merged with the copy at the end. The search for a rim gathers the border edges, cuts
 * them down to the closest curve and copies its points out.
 */
#include "VexelCAD/library/holes/CloseMeshBoundaryLoops.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"

namespace xMeshLibrary {
namespace {

// The query works in place: it has to leave only the wanted curve in the border mesh it is given.
template <class Query>
void closest_loop(xPolyData* mesh, vtkPoints* loop, Query&& keep_closest) {
    const xPolyDataPtr border = MakePolyData();
    BoundaryEdges(mesh, border.get());
    if (!border->HasPointsLines()) return;
    keep_closest(border.get());
    // With a single one nothing was taken out yet, and its last id repeats the first point.
    ExtractCurve(border.get(), 0, border.get());
    CopyPoints(border->GetPoints(), loop);
}

}  // namespace

bool AreCurvesClosed(xPolyData* curves) {
    if (!curves || !curves->HasLines()) return false;
    const auto lines = curves->Lines();
    // A closed line repeats its first id at the end; a single id isn't enough.
    for (int i = 0; i < lines.size(); ++i)
        if (lines[i].size() < 2 || lines[i].front() != lines[i].back()) return false;
    return true;
}

Result<xPolyDataPtr> CloseMeshBoundaryLoops(xPolyData* mesh, TMeshFaceOrientationBoundaryClosureMode mode,
                                            float edgeLength, Job& job) {
    // Other modes get flat lids, for which the edge length doesn't matter.
    if (mode < FairedFill || mode > PoissonFill) return CloseMeshBoundaryLoopsSimpleFlat(mesh);
    xPolyDataPtr copy = MakePolyData();
    if (!mesh || !mesh->HasPointsPolys()) return copy;
    CopyMesh(mesh, copy.get(), false, false);
    const Status done = FillAllHoles(copy.get(), {.edgeLength = edgeLength, .taut = mode == FairedFill}, job);
    if (!done) return tl::unexpected(done.error());
    return copy;
}

xPolyDataPtr CloseMeshBoundaryLoopsSimpleFlat(xPolyData* mesh) {
    xPolyDataPtr copy = MakePolyData();
    if (!mesh || !mesh->HasPointsPolys()) return copy;
    CopyMesh(mesh, copy.get(), false, false);
    std::vector<xPolyDataPtr> loops, lids;
    BoundaryEdges(copy.get(), loops);
    std::vector<xPolyData*> parts{copy.get()};
    for (const xPolyDataPtr& loop : loops) {
        vtkPoints* const points = loop->GetPoints();
        // Neighbouring triangles that face the same way run along their shared edge in opposite
        // directions, so the rim is made to run against the mesh before the lid is built on it.
        CheckPointsOrientation(copy.get(), points, false);
        ml::vec3f center, axis;
        PointsCenter(points, center.data());
        PointsMeanAxis(points, center.data(), axis.data());
        // Written as a negation so that an axis with NaN is skipped too, as a comparison with NaN
        // is false.
        if (!(length(axis) > 1.1920929e-7f)) continue;
        xPolyDataPtr lid = MakePolyData();
        TriangulateOnPlaneContour(points, {}, lid.get(), false, axis.data(), center.data());
        if (!lid->HasPointsPolys()) continue;
        // `parts` only borrows the lids and `lids` keeps them alive until the merge. Moving the
        // smart pointer leaves the mesh where it is.
        parts.push_back(lid.get());
        lids.push_back(std::move(lid));
    }
    if (lids.empty()) return copy;
    xPolyDataPtr closed = MakePolyData();
    MergePolys(parts, closed.get(), false, false);
    return closed;
}

void ClosestBoundaryLoop(xPolyData* mesh, vtkPoints* loop, vtkPoints* points) {
    if (!mesh || !mesh->HasPointsPolys() || !loop || !points || points->GetNumberOfPoints() == 0) return;
    closest_loop(mesh, loop, [&](xPolyData* border) { ExtractClosestCurve(border, points, false, 10); });
}

void ClosestBoundaryLoop(xPolyData* mesh, vtkPoints* loop, const float* point) {
    if (!mesh || !mesh->HasPointsPolys() || !loop || !point) return;
    closest_loop(mesh, loop, [&](xPolyData* border) { ExtractClosestCurve(border, point, false); });
}

}  // namespace xMeshLibrary
