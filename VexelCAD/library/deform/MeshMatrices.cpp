/*
 * Converts between VTK meshes and Eigen matrices, and computes point masses from the matrix form.
 * Point ids are row numbers in both directions, so results per row can be carried back to the
 * mesh.
 */
#include "VexelCAD/library/deform/MeshMatrices.h"

#include <vtkPolyData.h>

#include <Eigen/Geometry>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshConvert {

void PolyDataToTriMesh(vtkPolyData* mesh, Eigen::MatrixXd& points, Eigen::MatrixXi& triangles) {
    const auto from = mesh && mesh->GetPoints() ? ml::vtk::range::points(mesh) : std::span<ml::vec3f>();
    // Without points the triangles aren't read either, since their ids would refer to nothing.
    // Empty matrices have no columns, full ones have three.
    const auto polys = from.empty() ? std::span<ml::triangle_ids>() : ml::vtk::range::triangles(mesh);
    points.resize(static_cast<long>(from.size()), from.empty() ? 0 : 3);
    triangles.resize(static_cast<long>(polys.size()), polys.empty() ? 0 : 3);
    for (std::size_t i = 0; i < from.size(); ++i) points.row(i) << from[i].x, from[i].y, from[i].z;
    for (std::size_t t = 0; t < polys.size(); ++t)
        for (int k = 0; k < 3; ++k) triangles(t, k) = static_cast<int>(polys[t][k]);
}

void TriMeshToPolyData(const Eigen::MatrixXd& points, const Eigen::MatrixXi& triangles, vtkPolyData* mesh) {
    const auto coordinates = vtkSmartPointer<vtkPoints>::New();
    coordinates->SetNumberOfPoints(points.rows());
    const auto to = ml::vtk::range::points(coordinates);
    // Coordinates are rounded to float here. The matrix needs three columns, even for flat points.
    for (long i = 0; i < points.rows(); ++i) to[i] = ml::vec3f(ml::vec3d(points(i, 0), points(i, 1), points(i, 2)));
    std::vector<ml::triangle_ids> polys(triangles.rows());
    for (long t = 0; t < triangles.rows(); ++t) polys[t] = {triangles(t, 0), triangles(t, 1), triangles(t, 2)};
    mesh->SetPoints(coordinates);
    mesh->SetPolys(ml::vtk::memory::make_polys(polys));
}

}  // namespace xMeshConvert

Eigen::VectorXd xMeshLibrary::ComputeBarycentricMassDiagonal(const Eigen::MatrixXd& points,
                                                             const Eigen::MatrixXi& triangles) {
    Eigen::VectorXd masses = Eigen::VectorXd::Zero(points.rows());
    // Matrices of another shape give zeros, still one for each point.
    if (points.cols() != 3 || triangles.cols() != 3) return masses;
    for (long t = 0; t < triangles.rows(); ++t) {
        const Eigen::Vector3i ids = triangles.row(t);
        if (ids.minCoeff() < 0 || ids.maxCoeff() >= points.rows()) continue;
        const Eigen::Vector3d a = points.row(ids[0]), b = points.row(ids[1]), c = points.row(ids[2]);
        // The cross product is twice the area, so a sixth of it is a third of the area: legs of 3
        // and 4 give 12 / 6 = 2 for each corner.
        const double third = (b - a).cross(c - a).norm() / 6;
        // Triangles without area or with coordinates that aren't finite add nothing; a point with
        // no other triangles keeps mass 0.
        if (third > 0 && std::isfinite(third))
            for (const int id : ids) masses[id] += third;
    }
    return masses;
}
