/*
 * Converts between VTK meshes and the plain Surface, copying points and triangles so that a
 * Surface holds on to no VTK object. FromPolyData goes through the kernel's mesh, and ToMesh
 * builds such a mesh anew.
 */
#include "VexelView/positioning/Surface.h"

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelView/positioning/SurfaceMesh.h"

namespace positioning {

Surface FromPolyData(vtkPolyData* source) {
    Surface surface;
    if (!source) return surface;
    const xPolyDataPtr mesh = MakePolyData();
    // A mesh that can't be adopted ends as an empty surface, which callers find with IsEmpty().
    if (!mesh->Adopt(source)) return surface;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    surface.points.assign(points.begin(), points.end());
    surface.triangles.assign(triangles.begin(), triangles.end());
    return surface;
}

xPolyDataPtr ToMesh(const Surface& surface) {
    xPolyDataPtr mesh = MakePolyData();
    mesh->InitializeMesh();
    const auto count = static_cast<long long>(surface.points.size());
    std::vector<ml::triangle_ids> triangles;
    triangles.reserve(surface.triangles.size());
    // Bad triangles are dropped but all points stay, so the remaining ids need no renumbering.
    for (const ml::triangle_ids& t : surface.triangles)
        if (std::ranges::all_of(t, [&](long long id) { return id >= 0 && id < count; })) triangles.push_back(t);
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(count);
    std::ranges::copy(surface.points, ml::vtk::range::points(points).begin());
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

}  // namespace positioning
