#pragma once

#include <array>
#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"

namespace gingiva {

/// A tooth where it stood and where it stands, with the same triangles.
using MovedTooth = std::pair<xPolyData*, xPolyData*>;

/// Where another tooth has taken the place of one, with the line at which the gum ends on each: closed, around the way
/// `up` out of the gum. Gives bodies that stand for both.
std::array<xPolyDataPtr, 2> MatchNecks(std::span<const ml::vec3f> before, std::span<const ml::vec3f> now,
                                       const ml::vec3d& up);

/// Gum that was shaped around teeth goes with these: at a neck as far as its tooth has moved, and less and less farther
/// away. On the jaw it stays where it lies.
void FollowTeeth(xPolyData& gum, xPolyData* jaw, const std::vector<MovedTooth>& teeth);

}  // namespace gingiva
