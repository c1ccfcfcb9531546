#pragma once

#include "VexelCAD/library/mesh/poly_copy.h"

class xPolyData;

namespace ml::vtk {
/// Exchanges the content of two meshes. Only the chosen kinds of cells are kept, and attributes when asked for.
void simple_swap(vtkPolyData* a, vtkPolyData* b, bool attributes, topos_type topos);
}  // namespace ml::vtk

namespace xMeshLibrary {

/// Exchanges points with triangles, or with `curves` points with polylines; attributes go.
void SwapMesh(xPolyData* a, xPolyData* b, bool curves);
/// Exchanges the values of two arrays of the same type.
void SwapArray(vtkDataArray* a, vtkDataArray* b);
/// Makes `first` the mesh that begins lower on the axis (0, 1, 2) or, with `useMax`, the one that ends higher.
void AssignMinXYZMesh(xPolyData* first, xPolyData* second, int axis, bool useMax);

}  // namespace xMeshLibrary
