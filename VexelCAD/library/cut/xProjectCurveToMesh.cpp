/*
 * Lays curves on a mesh and measures its points against a closed curve, using the edge and polygon
 * tables that the mesh keeps. Project writes the laid curve as plain points, whereas
 * CurveToScalars cuts the mesh along the curve only to learn the side on which each point lies.
 */
#include "VexelCAD/library/cut/xProjectCurveToMesh.h"

#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

void xProjectCurveToMesh::Build(xPolyData* mesh) {
    if (!mesh) return;
    // The results are dropped on purpose: asking makes the mesh build the tables, and Project asks
    // for the same two.
    mesh->point_poly_connectivity();
    mesh->polygon_tree();
}

void xProjectCurveToMesh::Project(xPolyData* mesh, vtkPoints* curve, vtkPoints* result) {
    if (!mesh || !mesh->HasPointsPolys() || !result) return;
    const auto points = ml::vtk::range::points(curve);
    // Both tables are held here until the end, because the ground below gets only raw pointers to
    // them.
    const auto around = mesh->point_poly_connectivity();
    const auto tree = mesh->polygon_tree();
    const ml::csg::curve_ground ground{mesh->Points(), mesh->Triangles(), around.get(), tree.get()};
    ml::csg::surface_curve laid;
    if (points.size() > 1) laid = ml::csg::lay_curve(ground, points, ml::csg::path_cost::length);
    result->SetNumberOfPoints(static_cast<vtkIdType>(laid.points.size()));
    for (std::size_t i = 0; i < laid.points.size(); ++i) {
        const ml::vec3d p = ground.position(laid.points[i]);
        result->SetPoint(static_cast<vtkIdType>(i), p.x, p.y, p.z);
    }
    result->Modified();
}

Status CurveToScalars(xPolyData* mesh, vtkPoints* curve, std::vector<float>& scalars, Job& job) {
    const auto points = ml::vtk::range::points(curve);
    if (points.size() < 3) return Fail(Failure::Kind::BadInput, "The curve has too few points.");
    std::vector<ml::vec3f> closed(points.begin(), points.end());
    // The closing point is taken off and put back, so that it is there exactly once: A B C and A B
    // C A both become A B C A, with three pieces.
    if (distance(closed.front(), closed.back()) < 0x1p-23f) closed.pop_back();
    closed.push_back(closed.front());

    ml::vtk::poly::curve_cutter cutter;
    if (Status built = cutter.build(mesh, {closed}, {.mustDivide = false}, job); !built) return built;
    const auto right = cutter.take(ml::csg::classification::above, false).ids;
    std::vector<std::array<int, 2>> pieces;
    for (int i = 0; i + 1 < static_cast<int>(closed.size()); ++i) pieces.push_back({i, i + 1});
    const ml::rtree::segments tree(closed, pieces);
    const auto at = mesh->Points();
    const int count = static_cast<int>(at.size());
    scalars.resize(count);
    ml::alg::parallel_for(
        count,
        [&](long i) {
            constexpr float OnCurve = 0.001f;
            const float distance = std::sqrt(tree.closest(at[i]).distance2);
            // A point within 0.001 of the curve gets the minus sign, whichever side the cutter put
            // it on. An id of 0 or more marks a point of the part that was taken.
            scalars[i] = right[i] >= 0 || distance <= OnCurve ? -distance : distance;
        },
        64);
    return {};
}

}  // namespace xMeshLibrary
