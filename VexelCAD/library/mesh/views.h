#pragma once

#include <span>

#include "VexelCAD/library/ml/triangle.h"

class vtkCellArray;
class vtkPoints;
class vtkPolyData;

/// Direct views of a poly data's arrays: nothing is copied, and writing through them changes the mesh (mark it
/// modified then). A view ends when the array is resized or replaced. Arrays in another layout than meshes have here
/// read as empty: points that aren't float, polygons that aren't all triangles, 32-bit cell arrays.
namespace ml::vtk::range {

std::span<vec3f> points(vtkPoints* points);
std::span<vec3f> points(vtkPolyData* mesh);
std::span<triangle_ids> triangles(vtkCellArray* polys);
std::span<triangle_ids> triangles(vtkPolyData* mesh);

/// The point ids of each cell, of any length.
class cells {
public:
    cells() = default;
    explicit cells(vtkCellArray* array);
    int size() const { return m_offsets.empty() ? 0 : static_cast<int>(m_offsets.size()) - 1; }
    bool empty() const { return size() == 0; }
    std::span<long long> operator[](int cell) const {
        return m_ids.subspan(m_offsets[cell], m_offsets[cell + 1] - m_offsets[cell]);
    }
    /// Where a cell's ids begin in ids().
    long long offset(long cell) const { return m_offsets[cell]; }
    /// The ids of all cells, one after the other.
    std::span<long long> ids() const { return m_ids; }

private:
    std::span<long long> m_ids, m_offsets;
};
cells lines(vtkPolyData* mesh);

}  // namespace ml::vtk::range
