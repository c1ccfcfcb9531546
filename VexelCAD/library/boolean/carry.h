#pragma once

#include "VexelCAD/library/boolean/assemble.h"

namespace ml::csg::exact {

/// Gives a result the first mesh's colours, texture coordinates and other values of points, but no normals. New points
/// get the values of their place on the first mesh. Points of the second mesh keep their own values of the same name;
/// without such they are white, or 0.
void carry_point_data(vtkPolyData* first, vtkPolyData* second, const arrangement& divided, const assembly& result);

}  // namespace ml::csg::exact
