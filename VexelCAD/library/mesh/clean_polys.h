#pragma once

#include "VexelCAD/library/mesh/poly_copy.h"

namespace ml::vtk {

/// Unites points at most `tolerance` apart (0: equal ones), and those that a chain of such points connects. Leaves out
/// triangles that collapse and points that no cell uses. A united point keeps the place and attributes of its lowest
/// member. Lines and vertices keep their points. `output` may be `input`.
void clean_polys_mesh(vtkPolyData* input, vtkPolyData* output, mapping_t& triangles, mapping_t& points, float tolerance,
                      bool attributes);
void clean_polys_mesh(vtkPolyData* input, vtkPolyData* output, float tolerance, bool attributes);

}  // namespace ml::vtk
