#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

/// The space of gum that comes off a printed model: what the closed line on it encloses, down to `depth` below the line
/// and up along `out`. `offset` makes it smaller all around. Fails when nothing is left.
Result<xPolyDataPtr> MakeGingivaSlot(std::span<const ml::vec3f> line, const ml::vec3d& out, double depth,
                                     double offset);
