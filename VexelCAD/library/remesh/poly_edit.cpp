#include "VexelCAD/library/remesh/poly_edit.h"

#include <vtkDataArray.h>
#include <vtkPointData.h>
#include <vtkPoints.h>
#include <vtkPolyData.h>

#include <cmath>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"

namespace ml::csg {

point_values::point_values(vtkPointData* data) {
    for (int i = 0; i < data->GetNumberOfArrays(); ++i) {
        vtkDataArray* array = data->GetArray(i);
        const int role = data->IsArrayAnAttribute(i);
        if (array && role != vtkDataSetAttributes::NORMALS && role != vtkDataSetAttributes::GLOBALIDS)
            m_arrays.push_back({array, role});
    }
}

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
        const auto array = vtkSmartPointer<vtkDataArray>::Take(vtkDataArray::CreateDataArray(old->GetDataType()));
        const int width = old->GetNumberOfComponents();
        array->SetName(old->GetName());
        array->SetNumberOfComponents(width);
        array->SetNumberOfTuples(mesh.point_count());
        const bool whole = old->GetDataType() != VTK_FLOAT && old->GetDataType() != VTK_DOUBLE;
        for (long i = 0; i < mesh.point_count(); ++i)
            for (int k = 0; k < width; ++k) {
                const double value = mesh.values[i * mesh.channels + first + k];
                array->SetComponent(i, k, whole ? std::round(value) : value);
            }
        first += width;
        const int place = data->AddArray(array);
        if (role >= 0) data->SetActiveAttribute(place, role);
    }
}

void write(const edit_mesh& mesh, vtkPolyData* output) {
    vtkNew<vtkPoints> points;
    points->SetDataTypeToFloat();
    points->SetNumberOfPoints(mesh.point_count());
    alg::parallel_copy(mesh.points.data(), mesh.point_count(), vtk::range::points(points).data());
    const auto polys = vtk::memory::make_uninitialized_polys(mesh.triangle_count());
    const auto triangles = vtk::range::triangles(polys);
    alg::parallel_for(mesh.triangle_count(), [&](long t) {
        triangles[t] = {mesh.corners[3 * t], mesh.corners[3 * t + 1], mesh.corners[3 * t + 2]};
    });
    output->Initialize();
    output->SetPoints(points);
    output->SetPolys(polys);
}

}  // namespace ml::csg
