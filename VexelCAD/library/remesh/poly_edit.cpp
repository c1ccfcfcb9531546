/*
 * Carries a triangle mesh and its point data between VTK and the form in which it is edited. Point
 * data is packed into one row of floats per point, and the same list of arrays in the same order
 * serves to pack and unpack it. Writing a mesh clears the output, so point values have to be
 * written after the mesh.
 */
#include "VexelCAD/library/remesh/poly_edit.h"

#include <vtkDataArray.h>
#include <vtkPointData.h>
#include <vtkPoints.h>
#include <vtkPolyData.h>

#include <cmath>

#include "VexelCAD/library/mesh/ValidPlaces.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::csg {

point_values::point_values(vtkPointData* data) {
    for (int i = 0; i < data->GetNumberOfArrays(); ++i) {
        vtkDataArray* array = data->GetArray(i);
        const int role = data->IsArrayAnAttribute(i);
        // The entry shares ownership of the array, so type, name and width are still known when
        // the mesh has let go of it. A role below 0 marks an array without one.
        if (array && role != vtkDataSetAttributes::NORMALS && role != vtkDataSetAttributes::GLOBALIDS)
            m_arrays.push_back({array, role});
    }
}

// Has to run while the mesh still has the points that the arrays were made for, since row i is
// read from tuple i.
void point_values::read(edit_mesh& mesh) const {
    mesh.channels = 0;
    for (const entry& e : m_arrays) mesh.channels += e.array->GetNumberOfComponents();
    mesh.values.resize(static_cast<long>(mesh.point_count()) * mesh.channels);
    int first = 0;
    for (const entry& e : m_arrays) {
        const int width = e.array->GetNumberOfComponents();
        for (long i = 0; i < mesh.point_count(); ++i)
            for (int k = 0; k < width; ++k)
                mesh.values[i * mesh.channels + first + k] = static_cast<float>(e.array->GetComponent(i, k));
        first += width;
    }
}

void point_values::write(const edit_mesh& mesh, vtkPointData* data) const {
    int first = 0;
    for (const auto& [old, role] : m_arrays) {
        // The new array comes with a reference that the caller owns; taking it over without adding
        // another keeps it from leaking.
        const auto array = vtkSmartPointer<vtkDataArray>::Take(vtkDataArray::CreateDataArray(old->GetDataType()));
        const int width = old->GetNumberOfComponents();
        array->SetName(old->GetName());
        array->SetNumberOfComponents(width);
        array->SetNumberOfTuples(mesh.point_count());
        const bool whole = old->GetDataType() != VTK_FLOAT && old->GetDataType() != VTK_DOUBLE;
        for (long i = 0; i < mesh.point_count(); ++i)
            for (int k = 0; k < width; ++k) {
                const double value = mesh.values[i * mesh.channels + first + k];
                // Editing may leave fractions, which a whole-number type would cut off: 127.6
                // becomes 128 here instead of 127.
                array->SetComponent(i, k, whole ? std::round(value) : value);
            }
        first += width;
        const int place = data->AddArray(array);
        if (role >= 0) data->SetActiveAttribute(place, role);
    }
}

Result<edit_mesh> read(vtkPolyData* mesh, const std::vector<unsigned char>& mask) {
    const auto points = vtk::range::points(mesh);
    const auto triangles = vtk::range::triangles(mesh);
    // The views are compared with the mesh's own counts because they fall short where its points
    // or cells are of another kind.
    if (static_cast<vtkIdType>(points.size()) != mesh->GetNumberOfPoints() ||
        static_cast<vtkIdType>(triangles.size()) != mesh->GetNumberOfPolys())
        return Fail(Failure::Kind::BadInput, "The mesh isn't one of triangles");
    // An empty mask stands for no protection; another one needs an entry for each point.
    if (!mask.empty() && mask.size() != points.size())
        return Fail(Failure::Kind::BadInput, "The protection doesn't belong to this mesh");
    if (!have_valid_places(points)) return Fail(Failure::Kind::BadInput, "Some points of the mesh have no valid place");
    return edit_mesh(points, triangles, mask);
}

void write(std::span<const vec3f> points, std::span<const triangle_ids> triangles, vtkPolyData* output) {
    vtkNew<vtkPoints> places;
    places->SetNumberOfPoints(static_cast<vtkIdType>(points.size()));
    alg::parallel_copy(points.data(), static_cast<long>(points.size()), vtk::range::points(places).data());
    output->Initialize();
    output->SetPoints(places);
    output->SetPolys(vtk::memory::make_polys(triangles));
}

void write(const edit_mesh& mesh, vtkPolyData* output) {
    buffer<triangle_ids> triangles(mesh.triangle_count());
    // Corners lie in threes, so triangle 2 takes corners 6, 7 and 8. Each one is written out,
    // hence the mesh has to be compact.
    alg::parallel_for(mesh.triangle_count(), [&](long t) {
        triangles[t] = {mesh.corners[3 * t], mesh.corners[3 * t + 1], mesh.corners[3 * t + 2]};
    });
    write(mesh.points, triangles, output);
}

}  // namespace ml::csg
