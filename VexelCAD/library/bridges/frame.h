#pragma once

#include <optional>

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/library/ml/rtree.h"

namespace bridges {

/// Places around a connector: x across the arch, y upwards, z from the first crown to the second.
struct frame : ml::frame {
    ml::vec3d facing{0, 0, 1};  ///< of the section in the middle

    explicit frame(const Connector& connector) : frame(ml::vec3d(connector.points[1]), connector.along, connector.up) {
        const ml::vec3d way(connector.facing);
        constexpr double Least = 0.3;  // more would leave nothing to be seen along the connector
        if (const ml::vec3d own(dot(way, x), dot(way, y), dot(way, z)); own.z > Least * length(own))
            facing = normalized(own);
    }
    frame(const ml::vec3d& middle, const ml::vec3f& along, const ml::vec3f& up) {
        origin = middle;
        z = normalized(ml::vec3d(along));
        x = normalized(cross(ml::vec3d(up), z));
        y = cross(z, x);
    }

    /// Where a place of the section in the middle comes to lie, which is given as if that lay across z.
    ml::vec3d InSection(const ml::vec3d& flat) const {
        return flat - (ml::vec3d(0, 0, 1) + facing) * (dot(flat, facing) / (1 + facing.z));
    }
    /// How far along z that section's plane is there.
    double Section(double a, double b) const { return -(facing.x * a + facing.y * b) / facing.z; }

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
