#pragma once

#include <Eigen/Core>

class vtkPolyData;

/// Meshes as matrices: a row of coordinates for each point, a row of point ids for each triangle.
namespace xMeshConvert {

/// Both are empty without points or triangles.
void PolyDataToTriMesh(vtkPolyData* mesh, Eigen::MatrixXd& points, Eigen::MatrixXi& triangles);
/// Replaces the points and triangles of the mesh; the rest of it stays.
void TriMeshToPolyData(const Eigen::MatrixXd& points, const Eigen::MatrixXi& triangles, vtkPolyData* mesh);

}  // namespace xMeshConvert

/// A copy of a mesh in this form.
class xLibigl {
public:
    explicit xLibigl(vtkPolyData* mesh) { xMeshConvert::PolyDataToTriMesh(mesh, m_points, m_triangles); }
    void GetPolyData(vtkPolyData* mesh) const { xMeshConvert::TriMeshToPolyData(m_points, m_triangles, mesh); }

private:
    Eigen::MatrixXd m_points;
    Eigen::MatrixXi m_triangles;
};

namespace xMeshLibrary {
/// For each point a third of the area of its triangles. Triangles with ids out of range don't count.
Eigen::VectorXd ComputeBarycentricMassDiagonal(const Eigen::MatrixXd& points, const Eigen::MatrixXi& triangles);
}  // namespace xMeshLibrary
