#pragma once

#include <utility>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace gingiva {

/// A tooth where it stood and where it stands, with the same triangles.
using MovedTooth = std::pair<xPolyData*, xPolyData*>;

/// Gum that was shaped around teeth goes with these: at a neck as far as its tooth has moved, and less and less farther
/// away. On the jaw it stays where it lies.
void FollowTeeth(xPolyData& gum, xPolyData* jaw, const std::vector<MovedTooth>& teeth);

}  // namespace gingiva
