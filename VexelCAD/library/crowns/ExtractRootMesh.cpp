/*
 * Cuts the part of a root that lies away from the crown out of its mesh. The rim is laid on the
 * root and smoothed, the piece it lies on is divided there, and the crown's side is told by a
 * direction or by the crown's centre. The other side is evened out near the cut, loses a stripe
 * along it and is straightened at its new border. The output is written in the last step alone, so
 * an early return leaves it as it was.
 */
#include "VexelCAD/library/crowns/rims.h"
#include "VexelCAD/library/crowns/xCrownRootDeformation.h"
#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/cut/CutStripe.h"
#include "VexelCAD/library/cut/ExtractMeshInsideCurve.h"
#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/StraightenMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/remesh/remesh.h"

using ml::vec3f;

namespace {

/// The two parts that a closed curve divides a mesh into; empty ones when it doesn't.
std::pair<xPolyDataPtr, xPolyDataPtr> Divide(xPolyData* mesh, vtkPoints* loop) {
    std::pair parts(MakePolyData(), MakePolyData());
    const std::span<const vec3f> curve = ml::vtk::range::points(loop);
    std::vector<vec3f> closed(curve.begin(), curve.end());
    // The cutter gets the first point again at the end. The loop must not be empty, since this and
    // the middle point below both need a point.
    closed.push_back(closed.front());
    ml::vtk::poly::curve_cutter cutter;
    if (!cutter.build(mesh, closed)) return parts;
    const vec3f& middle = curve[curve.size() / 2];
    // Either side may come in several pieces, so the one nearest to the middle point of the loop
    // is kept: of 100 points, that is number 50.
    for (const auto& [side, part] : {std::pair(ml::csg::classification::below, parts.first.get()),
                                     std::pair(ml::csg::classification::above, parts.second.get())}) {
        const xPolyDataPtr all = MakePolyData();
        all->ShallowCopy(cutter.take(side, false).mesh);
        if (all->HasPointsPolys()) xMeshLibrary::ExtractClosestMesh(all.get(), part, middle.data(), nullptr, false);
    }
    return parts;
}

/// The place of the mesh within the loop that reaches farthest along the direction.
vec3f Summit(xPolyData* mesh, vtkPoints* loop, const vec3f& direction) {
    const xPolyDataPtr curve = MakePolyData(), inside = MakePolyData();
    vtkNew<vtkPoints> points;
    xMeshLibrary::CopyPoints(loop, points);
    vtkNew<vtkCellArray> line;
    // One more than there are points, as the modulo below brings back the first: three points give
    // 0, 1, 2, 0.
    line->InsertNextCell(static_cast<int>(points->GetNumberOfPoints()) + 1);
    for (vtkIdType i = 0; i <= points->GetNumberOfPoints(); ++i) line->InsertCellPoint(i % points->GetNumberOfPoints());
    curve->SetPoints(points);
    curve->SetLines(line);
    vec3f axis = direction, summit;
    // Stays the answer when nothing is found within the loop.
    xMeshLibrary::PointsCenter(loop, summit.data());
    const Status found =
        xMeshLibrary::ExtractMeshInsideCurve(mesh, curve.get(), inside.get(), axis.data(), false, 0, false, 0.1f);
    if (found && inside->HasPoints())
        xMeshLibrary::MaxPointAlongAxis(inside->GetPoints(), axis.data(), summit.data(), false);
    return summit;
}

float DistanceToPoints(xPolyData* mesh, const vec3f& p) {
    float distance = 0;
    xMeshLibrary::FindClosestPoint(mesh->GetPoints(), p.data(), distance);
    return distance;
}

// Squared, and taken to the middle of the mesh's bounding box, which is enough for comparing two
// parts.
double Distance2(const double* a, xPolyData* mesh) {
    return ml::distance2(ml::vec3d(a), ml::vec3d(mesh->GetCenter()));
}

/// Makes the triangles even up to `reach` from the points, but for the border.
Status Remesh(xPolyData* mesh, const std::vector<long long>& ids, float reach) {
    std::vector<unsigned char> held;
    xMeshLibrary::FillBorderProtection(mesh, held);
    std::vector<float> distances;
    xMeshLibrary::ComputeDistanceFieldFromPoints(mesh, *mesh->point_poly_connectivity(), ids, distances, reach, reach);
    // Adds to the border's flags instead of replacing them: with a reach of 14, a point at 14 or
    // beyond is held, and one at 13.9 is free unless it lies on the border.
    for (std::size_t i = 0; i < distances.size(); ++i) held[i] |= distances[i] >= reach;
    using enum ml::csg::remesh_operation_t;
    const ml::csg::remesh_operation_t steps[] = {split_long_edges, collapse_short_edges, flip_edges,
                                                 relax_area_weighted};
    const ml::csg::remesh_parameters how{3, xMeshLibrary::MeanEdgeLength(mesh, true), 10, 0.2f, 7};
    return ml::vtk::poly::remesh(mesh, mesh, held, steps, how);
}

}  // namespace

void xCrownRootDeformation::ExtractRootMesh(xPolyData* root, xPolyData* output, vtkPoints* rim,
                                            const double* crownCenter) const {
    if (!root || !rim || rim->GetNumberOfPoints() < 3) return;
    vtkNew<vtkPoints> loop;
    // Works on a copy, because projecting and smoothing move the points and the caller's rim has
    // to stay as it is.
    xMeshLibrary::CopyPoints(rim, loop);
    xMeshLibrary::ProjectPointsToMesh(root, nullptr, loop);
    xMeshLibrary::SmoothPoints(*root->polygon_tree(), root, nullptr, loop, 5, 5, false);

    const xPolyDataPtr whole = MakePolyData();
    const vec3f first = ml::vtk::range::points(loop.Get())[0];
    // Loose pieces of the root that the loop doesn't lie on are dropped here.
    xMeshLibrary::ExtractClosestMesh(root, whole.get(), first.data(), nullptr, false);
    auto [crownSide, rootSide] = Divide(whole.get(), loop);
    if (!crownSide->HasPointsPolys() || !rootSide->HasPointsPolys()) return;
    // Without a direction crownCenter is read here, so it must not be null then.
    const vec3f near = m_direction ? Summit(whole.get(), loop, *m_direction) : vec3f(crownCenter);
    // The cutter's sides don't tell which one is the crown's, so the names are provisional up to
    // here: the part with points nearer to the chosen place becomes crownSide.
    if (DistanceToPoints(crownSide.get(), near) > DistanceToPoints(rootSide.get(), near)) crownSide.swap(rootSide);
    // Has the last word when there is no direction: squared distances of 9 for crownSide and 4 for
    // rootSide swap the two, whatever the test above gave.
    if (!m_direction && Distance2(crownCenter, crownSide.get()) > Distance2(crownCenter, rootSide.get()))
        crownSide.swap(rootSide);

    // Taken after the swaps, since they change what rootSide holds.
    xPolyData* const part = rootSide.get();
    const auto cutLine = crowns::LongestRim(part);
    if (cutLine->GetNumberOfPoints() < 3) return;
    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(part, cutLine, ids);
    xMeshLibrary::StraightenMeshOnPoints(part, {ids}, 0.5f, 10);
    if (!Remesh(part, ids, 14)) return;
    const xPolyDataPtr stripe = MakePolyData(), rest = MakePolyData();
    // The stripe is cut off just to be dropped; the rest is what goes on.
    if (!xMeshLibrary::CutStripeAsDistanceFromCurve(part, cutLine, 1, stripe.get(), rest.get(), false)) return;
    xMeshLibrary::StraightenMeshOnBoundary(rest.get(), 1, 10, output);
}
