#pragma once

#include "VexelCAD/tools/base/ToolActors.h"

class vtkAppendPolyData;

namespace shapes {

/// Makes one shape of all that was appended, an empty one of nothing.
void Join(vtkPolyData* shape, vtkAppendPolyData* parts);

/// A tube along each line, all in one shape. Lines of fewer than two points have none.
void SetTubes(vtkPolyData* shape, const std::vector<std::vector<ml::vec3f>>& lines, bool closed, double radius);

}  // namespace shapes
