#pragma once

#include <optional>
#include <span>

#include "VexelCAD/library/ml/vec3.h"

namespace teeth {

/// Mirrors one side of a jaw onto the other.
struct Midline {
    ml::vec3d origin, normal;

    double Distance(const ml::vec3d& p) const { return ml::dot(p - origin, normal); }
    ml::vec3d Reflect(const ml::vec3d& p) const { return p - normal * (2 * Distance(p)); }
};

/// From the tops of its teeth. `tooth` stands at `place`, by which an arch is told from a part of one, which can be
/// even in itself, too.
std::optional<Midline> FindMidline(std::span<const ml::vec3d> tops, const ml::vec3d& up, int tooth,
                                   const ml::vec3d& place);

}  // namespace teeth
