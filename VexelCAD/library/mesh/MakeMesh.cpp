/*
 * Builds meshes from plain arrays. MakeBlock lists twelve triangles over its corners, has MakeMesh
 * build them and then turns the result if it is inside out, so the corners may run either way
 * round.
 */
#include "VexelCAD/library/mesh/MakeMesh.h"

#include <vtkPoints.h>

#include <algorithm>
#include <vector>

#include "VexelCAD/library/mesh/SignedVolume.h"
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

xPolyDataPtr MakeBlock(const std::array<ml::vec3f, 8>& corners) {
    std::vector<ml::triangle_ids> sides{{0, 2, 1}, {0, 3, 2}, {4, 5, 6}, {4, 6, 7}};
    for (long long i = 0; i < 4; ++i) {
        // Wraps round at the last wall: i = 3 gives k = 0 and the triangles 3, 0, 4 and 3, 4, 7.
        const long long k = (i + 1) % 4;
        sides.push_back({i, k, k + 4});
        sides.push_back({i, k + 4, i + 4});
    }
    xPolyDataPtr block = MakeMesh(corners, sides);
    FaceOutwards(*block);
    return block;
}
