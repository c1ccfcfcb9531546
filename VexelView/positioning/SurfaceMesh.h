#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/positioning/Surface.h"

namespace positioning {

/// The kernel's mesh of a surface, without triangles that name missing points.
xPolyDataPtr ToMesh(const Surface& surface);

}  // namespace positioning
