/*
 * Checks how VTK's arrays are laid out and, where the layout fits, presents their memory as spans
 * of points, triangles or cells. A failed check gives an empty view instead of an error, so
 * callers test for empty.
 */
#include "VexelCAD/library/mesh/views.h"

#include <type_traits>

namespace ml::vtk::range {

static_assert(std::is_same_v<vtkTypeInt64, long long>, "cell arrays hold the ids of triangle_ids");
// Padding in either type would shift every element after the first against the flat VTK array.
static_assert(sizeof(vec3f) == 3 * sizeof(float) && sizeof(triangle_ids) == 3 * sizeof(long long));

std::span<vec3f> points(vtkPoints* points) {
    const auto* data = points ? vtkArrayDownCast<vtkFloatArray>(points->GetData()) : nullptr;
    if (!data || data->GetNumberOfComponents() != 3) return {};
    return {static_cast<vec3f*>(points->GetVoidPointer(0)), static_cast<std::size_t>(data->GetNumberOfTuples())};
}

std::span<vec3f> points(vtkPolyData* mesh) {
    return mesh ? points(mesh->GetPoints()) : std::span<vec3f>();
}

std::span<triangle_ids> triangles(vtkCellArray* polys) {
    if (!polys || !polys->IsStorage64Bit()) return {};
    const vtkIdType count = polys->GetNumberOfCells();
    vtkTypeInt64Array* const ids = polys->GetConnectivityArray64();
    // Compares the total alone and takes for granted that the offsets go up by 3, which
    // are_triangles checks.
    if (count == 0 || ids->GetNumberOfValues() != 3 * count) return {};
    return {reinterpret_cast<triangle_ids*>(ids->GetPointer(0)), static_cast<std::size_t>(count)};
}

std::span<triangle_ids> triangles(vtkPolyData* mesh) {
    return mesh && mesh->GetNumberOfPolys() > 0 ? triangles(mesh->GetPolys()) : std::span<triangle_ids>();
}

cells::cells(vtkCellArray* array) {
    if (!array || !array->IsStorage64Bit() || array->GetNumberOfCells() == 0) return;
    vtkTypeInt64Array* const ids = array->GetConnectivityArray64();
    vtkTypeInt64Array* const offsets = array->GetOffsetsArray64();
    m_ids = {ids->GetPointer(0), static_cast<std::size_t>(ids->GetNumberOfValues())};
    // There is one offset more than there are cells: two triangles have {0, 3, 6}, and the second
    // owns ids 3 to 5.
    m_offsets = {offsets->GetPointer(0), static_cast<std::size_t>(offsets->GetNumberOfValues())};
}

cells lines(vtkPolyData* mesh) {
    return mesh && mesh->GetNumberOfLines() > 0 ? cells(mesh->GetLines()) : cells();
}

}  // namespace ml::vtk::range
