/*
 * Moves plain arrays of points and triangles into a mesh, and lists owned meshes as bare pointers.
 */
#include "VexelCAD/library/holes/write_mesh.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/mesh/poly_copy.h"

namespace ml::holes {

void write_mesh(std::span<const vec3f> points, std::span<const triangle_ids> triangles, xPolyData* mesh) {
    vtkNew<vtkPoints> own;
    own->SetNumberOfPoints(static_cast<long long>(points.size()));
    std::ranges::copy(points, vtk::range::points(own).begin());
    const auto polys = vtk::memory::make_polys(triangles);
    // The points are copied before the mesh is emptied.
    mesh->InitializeMesh();
    mesh->SetPoints(own);
    mesh->SetPolys(polys);
}

// The pointers own nothing; `meshes` must outlive their use.
std::vector<xPolyData*> raw(const std::vector<xPolyDataPtr>& meshes) {
    std::vector<xPolyData*> list;
    for (const xPolyDataPtr& mesh : meshes) list.push_back(mesh.get());
    return list;
}

}  // namespace ml::holes
