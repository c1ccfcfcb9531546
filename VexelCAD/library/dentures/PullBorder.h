#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

namespace dentures {

/// A closed border of which one point is pulled away. The line comes along like a band: on both sides it leaves the
/// border where that leads on towards the new place, and the farther it is pulled the longer the part that follows. The
/// result begins with that place.
std::vector<ml::vec3d> PullBorder(const std::vector<ml::vec3d>& border, int held, const ml::vec3d& to);

}  // namespace dentures
