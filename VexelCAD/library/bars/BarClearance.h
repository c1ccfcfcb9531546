#pragma once

#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace bars {

/// From the bar to the gum where it comes nearest, in mm; below 0 within it.
float FindClearance(xPolyData* bar, xPolyData* gum);
/// How far the bar has to go along `up`, a unit vector, until it is `distance` from the gum everywhere: 0 when it is
/// already. Nothing when no short way leads there.
std::optional<float> FindLift(xPolyData* bar, xPolyData* gum, const ml::vec3f& up, float distance);

}  // namespace bars
