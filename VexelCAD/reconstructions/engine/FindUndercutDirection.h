#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"

/// The way off the jaw, as the surface's own shape tells: across its flattest side. It leads at most 30 degrees away
/// from upright.
ml::vec3d FindUndercutDirection(xPolyData& mesh, bool upper);
