#pragma once

#include "VexelCAD/tools/base/ToolActors.h"

namespace shapes {

/// A tube along each line, all in one shape. Lines of fewer than two points have none.
void SetTubes(vtkPolyData* shape, const std::vector<std::vector<ml::vec3f>>& lines, bool closed, double radius);

}  // namespace shapes
