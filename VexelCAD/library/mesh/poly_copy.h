#pragma once

#include <vtkSmartPointer.h>

#include <span>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"

class vtkCellArray;
class vtkCellData;
class vtkDataArray;
class vtkDataSetAttributes;
class vtkPoints;
class vtkPolyData;

/// Copying, welding and filtering of poly data. Outputs get arrays of their own and may be the input itself.
/// Inputs must be sound meshes.
namespace ml {

/// How the elements of a new set relate to an old one.
struct mapping_t {
    buffer<int> forward;  ///< the new id of each old element; the old count for those left out
    buffer<int> inverse;  ///< the old id of each new element
};

namespace alg_r {
/// Keeps the elements whose mask isn't 0, in their order.
mapping_t mapping_from_mask(std::span<const unsigned char> mask);
}  // namespace alg_r

namespace vtk {

/// The kinds of cells; add them up.
enum topos_type : unsigned { polygons = 1, vertices = 2, lines = 4, all_topos = 7 };

namespace memory {
vtkSmartPointer<vtkCellArray> make_polys(std::span<const triangle_ids> triangles);
/// Triangles whose ids are still to be written, through range::triangles.
vtkSmartPointer<vtkCellArray> make_uninitialized_polys(long long count);
}  // namespace memory

namespace array {
void copy(vtkDataArray* from, vtkDataArray* to, long long extra = 0);
void copy(vtkPoints* from, vtkPoints* to);
/// All arrays and their roles.
void copy(vtkDataSetAttributes* from, vtkDataSetAttributes* to);
/// The tuples `ids` of all arrays; -1 gives zeros.
void subset(vtkDataSetAttributes* from, std::span<const int> ids, vtkDataSetAttributes* to);
vtkSmartPointer<vtkPoints> subset(vtkPoints* from, std::span<const int> ids);
/// Cells with their ids looked up in `forward`.
vtkSmartPointer<vtkCellArray> remap(vtkCellArray* from, std::span<const int> forward);
}  // namespace array

namespace poly {

/// Points, the chosen kinds of cells, and attributes when asked for. Everything else of the output goes.
void copy(vtkPolyData* input, vtkPolyData* output, bool attributes, unsigned topos = all_topos);

/// Unites points with equal coordinates; they keep the order of their first appearance. Triangles stay, also those
/// that collapse.
void merge_points(vtkPolyData* input, vtkPolyData* output, bool attributes);

/// Leaves out points with an undefined coordinate and the cells that use them. Returns whether there were any.
bool remove_polys_with_nans(vtkPolyData* input, vtkPolyData* output, bool attributes);

/// The attributes of some cells, which are numbered vertices first, then lines, then triangles. Arrays of triangles
/// alone, such as our normals, have nothing for the others.
void subset_cell_data(vtkPolyData* input, std::span<const int> cells, vtkCellData* to);

/// The chosen triangles over the chosen points, and nothing else.
void subset_polys(vtkPolyData* input, vtkPolyData* output, const mapping_t& triangles, const mapping_t& points,
                  bool attributes);

}  // namespace poly
}  // namespace vtk
}  // namespace ml
