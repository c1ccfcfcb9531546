/*
 * Makes a tooth from its form: crown and pontic are meshed in two tasks and brought into the
 * library's frame by ToLibrary, then the landmarks are found on the finished crown.
 */
#include "VexelCAD/library/teeth/generic/GenericTooth.h"

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/generic/CrownMesh.h"

namespace teeth {
namespace {

/// From the crown's frame to that of library teeth, which is its mirror image.
std::shared_ptr<xPolyData> ToLibrary(const generic_teeth::CrownMesh& made, double height) {
    std::shared_ptr<xPolyData> mesh(MakePolyData());
    vtkNew<vtkPoints> points;
    points->SetNumberOfPoints(static_cast<vtkIdType>(made.points.size()));
    mesh->SetPoints(points);
    std::vector<ml::triangle_ids> triangles;
    triangles.reserve(made.triangles.size());
    // Mirroring turns triangles inside out; swapping two corners makes them look outwards again.
    for (const auto& [a, b, c] : made.triangles) triangles.push_back({a, c, b});
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    const std::span<ml::vec3f> places = mesh->Points();
    for (std::size_t i = 0; i < places.size(); ++i) {
        const ml::vec3d& p = made.points[i];
        // The origin moves from the neck to half the height: with a height of 8, z from 0 to 8
        // becomes -4 to 4.
        places[i] = ml::vec3f(ml::vec3d{-p.y, -p.x, p.z - height / 2});
    }
    // The points were written in place, so the mesh has to be told before its normals are
    // computed.
    mesh->PointsModified();
    mesh->ComputeNormals(false);
    return mesh;
}

}  // namespace

LibraryTooth MakeGenericTooth(int number) {
    const generic_teeth::CrownForm& form = generic_teeth::CrownForm::Of(PlaceOf(number), IsUpper(number));
    LibraryTooth tooth;
    tooth.number = number;
    // Each task writes a member of its own; both must be done before the landmarks are read from
    // the crown.
    ml::thread::invoke([&] { tooth.crown = ToLibrary(generic_teeth::MakeCrownMesh(form, false), form.height); },
                       [&] { tooth.pontic = ToLibrary(generic_teeth::MakeCrownMesh(form, true), form.height); });
    tooth.landmarks = FindToothLandmarks(tooth.crown.get(), number);
    return tooth;
}

}  // namespace teeth
