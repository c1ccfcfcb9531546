#pragma once

#include <vector>

#include "foundation/Result.h"

class vtkFloatArray;
class xPolyData;

namespace xMeshLibrary {

/// Gives each point of a mesh its distance to a closed curve, both seen along `direction` (null: along z): negative
/// inside the curve. `keepMinimum` keeps smaller values that the array holds already, which unites several curves.
/// Without points the array stays as it was. Distances are exact, so that `margin` and `spacing`, which bound the size
/// and the grain of a raster, have no effect.
void AssignMeshScalarsInsideCurve(xPolyData* mesh, xPolyData* curve, vtkFloatArray* scalars, float* direction,
                                  bool keepMinimum, float margin, float spacing);

/// What lies inside a closed curve, or with `outside` the rest, seen along `direction` (null: along z). The cut follows
/// the curve as closely as the triangles are fine. A positive `offset` grows the curve first. The output may be the
/// mesh; after a failure it is as it was.
Status ExtractMeshInsideCurve(xPolyData* mesh, xPolyData* curve, xPolyData* output, float* direction, bool outside,
                              float offset, bool withData, float spacing);

}  // namespace xMeshLibrary
