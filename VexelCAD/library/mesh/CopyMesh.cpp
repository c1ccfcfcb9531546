/*
 * Copies meshes, single arrays and triangle lists into objects the caller provides. CopyLines is
 * CopyMesh limited to curves without attributes, and CopyMesh first drops bad cells from a shallow
 * copy so that the source stays as it is.
 */
#include "VexelCAD/library/mesh/CopyMesh.h"

#include <vtkIdTypeArray.h>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/sound.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

void CopyMesh(vtkPolyData* source, vtkPolyData* target, bool lines, bool withData) {
    if (!source || !target || source == target) return;
    vtkNew<vtkPolyData> sound;
    sound->ShallowCopy(source);
    (void)ml::vtk::poly::make_sound(sound, ml::vtk::poly::bad_cells::leave_out);
    ml::vtk::poly::copy(sound, target, withData, lines ? ml::vtk::lines : ml::vtk::polygons);
}

void CopyLines(vtkPolyData* source, vtkPolyData* target) {
    CopyMesh(source, target, true, false);
}

void CopyArray(vtkDataArray* source, vtkDataArray* target) {
    // Arrays of different value types are not converted: the target then stays unchanged, without
    // a message.
    if (source->GetDataType() == target->GetDataType()) ml::vtk::array::copy(source, target);
}

bool CopyArray(vtkPolyData* source, vtkPolyData* target, const char* name) {
    vtkDataArray* const array = source->GetPointData()->GetArray(name);
    if (!array || array->GetNumberOfComponents() < 1 || array->GetNumberOfTuples() < 1) return false;
    // NewInstance hands over a reference that Take adopts without adding another; a plain
    // assignment would leak the array.
    const auto copy = vtkSmartPointer<vtkDataArray>::Take(array->NewInstance());
    ml::vtk::array::copy(array, copy.Get());
    // The copy is complete before the old array goes, so source and target may be the same mesh.
    target->GetPointData()->RemoveArray(name);
    target->GetPointData()->AddArray(copy);
    return true;
}

void AppendPolys(const std::vector<vtkPolyData*>& meshes, vtkIdTypeArray* out) {
    // Counting first lets the output be sized once, so `record` stays valid throughout. Without
    // triangles `out` is left as it was.
    vtkIdType count = 0;
    for (vtkPolyData* const mesh : meshes) count += static_cast<vtkIdType>(ml::vtk::range::triangles(mesh).size());
    if (count == 0) return;
    out->SetNumberOfComponents(4);
    out->SetNumberOfTuples(count);
    vtkIdType* record = out->GetPointer(0);
    for (vtkPolyData* const mesh : meshes) {
        const auto triangles = ml::vtk::range::triangles(mesh);
        ml::alg::parallel_for(static_cast<long>(triangles.size()), [&](long i) {
            // Each record is the corner count and three ids: triangle 5 8 2 becomes 3 5 8 2. Ids
            // are not shifted from mesh to mesh.
            record[4 * i] = 3;
            std::copy_n(triangles[i].data(), 3, record + 4 * i + 1);
        });
        // The loop above uses `record` by reference, so it moves on only afterwards: by 40 values
        // after 10 triangles.
        record += 4 * triangles.size();
    }
}

}  // namespace xMeshLibrary
