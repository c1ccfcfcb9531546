#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "ai/head/Resample.h"

namespace ai {

/// The closed surface of what is more likely than not. `origin` is where the CT's first voxel lies. NoResult if
/// nothing is.
Result<xPolyDataPtr> SurfaceOf(const Grid& grid, std::span<const std::uint8_t> likely, const ml::vec3d& origin,
                               Job& job);

}  // namespace ai
