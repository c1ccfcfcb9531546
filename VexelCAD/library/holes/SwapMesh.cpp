/*
 * Exchanges the content of two meshes or two arrays by way of a temporary, and puts two meshes in
 * order along an axis. The ordering compares the extreme coordinates and calls the mesh swap,
 * which in turn uses the general VTK one without attributes.
 */
#include "VexelCAD/library/holes/SwapMesh.h"

#include <vtkCellArray.h>
#include <vtkCellData.h>
#include <vtkDataArray.h>
#include <vtkPointData.h>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace ml::vtk {

void simple_swap(vtkPolyData* a, vtkPolyData* b, bool attributes, topos_type topos) {
    if (!a || !b || a == b) return;
    vtkNew<vtkPolyData> kept;
    // Shallow copies pass references to the arrays on, so no coordinates or cells are duplicated.
    kept->ShallowCopy(a);
    a->ShallowCopy(b);
    b->ShallowCopy(kept);
    for (vtkPolyData* mesh : {a, b}) {
        if (!attributes) {
            mesh->GetPointData()->Initialize();
            mesh->GetCellData()->Initialize();
        }
        // New arrays: the old ones may belong to the other mesh, or to a caller, too.
        if (!(topos & vertices)) mesh->SetVerts(nullptr);
        if (!(topos & polygons)) mesh->SetPolys(nullptr);
        if (!(topos & lines)) mesh->SetLines(nullptr);
    }
}

}  // namespace ml::vtk

namespace xMeshLibrary {

void SwapMesh(xPolyData* a, xPolyData* b, bool curves) {
    ml::vtk::simple_swap(a, b, false, curves ? ml::vtk::lines : ml::vtk::polygons);
}

void SwapArray(vtkDataArray* a, vtkDataArray* b) {
    if (!a || !b || a == b || a->GetDataType() != b->GetDataType()) return;
    // The temporary has the type that both arrays share, so no value is converted on the way.
    // Arrays of different types are left alone.
    const auto kept = vtkSmartPointer<vtkDataArray>::Take(vtkDataArray::CreateDataArray(a->GetDataType()));
    CopyArray(a, kept);
    CopyArray(b, a);
    CopyArray(kept, b);
}

void AssignMinXYZMesh(xPolyData* first, xPolyData* second, int axis, bool useMax) {
    if (!first || !second || !first->HasPoints() || !second->HasPoints() || axis < 0 || axis > 2) return;
    const auto extreme = [&](xPolyData* mesh) {
        float value = useMax ? -1e38f : 1e38f;
        for (const ml::vec3f& p : mesh->Points()) value = useMax ? std::max(value, p[axis]) : std::min(value, p[axis]);
        return value;
    };
    const float a = extreme(first), b = extreme(second);
    // When the first begins at 3 and the second at 1, they are swapped; equal values leave them as
    // they are. Swapping keeps only points and triangles, so lines and attributes are lost then,
    // but not otherwise.
    if (useMax ? a < b : a > b) SwapMesh(first, second, false);
}

}  // namespace xMeshLibrary
