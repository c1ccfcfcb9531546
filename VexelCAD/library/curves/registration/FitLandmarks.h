#pragma once

#include <array>
#include <optional>
#include <span>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::registration {

enum class freedom { rigid, similarity, affine };

/// The 4x4 matrix, row by row, that carries the source points onto those of the target with the least weighted squared
/// distances. Pairs of weight 0 play no part, whatever their coordinates. `bySvd` finds the rotation another way, which
/// differs only where several fit equally well. Nothing when there is no such matrix: no weight, or, for an affine one,
/// all points in a plane.
std::optional<std::array<double, 16>> fit_landmarks(std::span<const vec3f> source, std::span<const vec3f> target,
                                                    std::span<const float> weights, freedom how, bool bySvd = false);

/// The small rigid step that brings the points nearest to planes through the target points, each with its normal. What
/// the planes leave open doesn't move. Nothing without weight.
std::optional<std::array<double, 16>> fit_planes(std::span<const vec3f> points, std::span<const vec3f> target,
                                                 std::span<const vec3f> normals, std::span<const float> weights);

}  // namespace ml::registration
