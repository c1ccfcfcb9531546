#pragma once

#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace teeth {

/// How far each point can go along `up`, which leads out of the gum, until it meets one of the bodies of the other jaw;
/// below 0 where it stands in one, at most `deepest` mm, and FarFromBite where it meets none.
std::vector<float> WaysToBite(std::span<const ml::vec3f> points, const ml::vec3d& up,
                              std::span<xPolyData* const> otherJaw, double deepest = 4);
inline constexpr float FarFromBite = 1000;

/// Reshapes a crown that lies in the patient so that it no longer cuts into the other jaw. With a `magnet` the parts
/// that are nearer than that are drawn onto the other jaw, too, and the rest follows smoothly; otherwise only what is
/// in the way gives way. False when the crown may stay as it is.
bool AdaptToBite(xPolyData& crown, const ml::vec3d& up, std::span<xPolyData* const> otherJaw,
                 std::optional<float> magnet, double deepest = 4);

}  // namespace teeth
