#pragma once

#include <optional>

#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/rtree.h"

namespace bridges {

/// Places around a connector: x across the arch, y upwards, z from the first crown to the second.
struct frame : ml::frame {
    frame(const ml::vec3d& middle, const ml::vec3f& along, const ml::vec3f& up) {
        origin = middle;
        z = normalized(ml::vec3d(along));
        x = normalized(cross(ml::vec3d(up), z));
        y = cross(z, x);
    }

    /// How far along z a crown's surface lies that looks at the neighbour. `side` is -1 for the first crown, 1 for the
    /// second.
    std::optional<double> Surface(const ml::rtree::triangles& crown, double a, double b, int side) const {
        constexpr double Reach = 4;
        const ml::vec3d way = z * static_cast<double>(side);
        const auto hit = crown.first_hit({origin + x * a + y * b - way * Reach, way}, 0, 2 * Reach);
        return hit ? std::optional(side * (hit.t - Reach)) : std::nullopt;
    }
};

}  // namespace bridges
