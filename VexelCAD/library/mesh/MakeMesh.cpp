#include "VexelCAD/library/mesh/MakeMesh.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/mesh/poly_copy.h"

xPolyDataPtr MakeMesh(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles) {
    xPolyDataPtr mesh = MakePolyData();
    vtkNew<vtkPoints> places;
    places->SetNumberOfPoints(static_cast<vtkIdType>(points.size()));
    std::ranges::copy(points, ml::vtk::range::points(places).begin());
    mesh->SetPoints(places);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}
