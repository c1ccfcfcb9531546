#pragma once

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/library/ml/vec3.h"

namespace positioning {

using Vec = ml::vec3d;

inline constexpr double Degree = M_PI / 180;

/// `v` turned about a unit axis, counter-clockwise when the axis points to the viewer.
inline Vec Turn(const Vec& v, const Vec& axis, double degrees) {
    return ml::turned(v, axis, degrees * Degree);
}

/// Radians from 0 to pi; pi / 2 when one has no length.
inline double AngleBetween(const Vec& a, const Vec& b) {
    const double size = std::sqrt(ml::length2(a) * ml::length2(b));
    return std::acos(std::clamp(ml::dot(a, b) / (size == 0 ? 1 : size), -1.0, 1.0));
}

/// Radians from `a` to `b`, negative when they turn clockwise about the axis.
inline double FullAngleBetween(const Vec& a, const Vec& b, const Vec& axis) {
    const Vec across = ml::cross(a, b);
    const double angle = std::atan2(ml::length(across), ml::dot(a, b));
    return ml::dot(across, axis) < 0 ? -angle : angle;
}

/// `v` without its part along a unit vector.
inline Vec Across(const Vec& v, const Vec& unit) {
    return v - unit * ml::dot(v, unit);
}

/// To the half-line that starts at `origin`.
inline double DistanceToRay(const Vec& point, const Vec& origin, const Vec& direction) {
    const Vec to = point - origin;
    if (ml::dot(to, direction) <= 0) return ml::length(to);
    return ml::length(ml::cross(direction, to)) / ml::length(direction);
}

struct Plane {
    Vec normal;
    double offset = 0;

    Plane() = default;
    Plane(const Vec& n, const Vec& point) : normal(n), offset(-ml::dot(n, point)) {}
    double At(const Vec& p) const { return ml::dot(normal, p) + offset; }
    Vec Project(const Vec& p) const { return p - normal * At(p); }
};

}  // namespace positioning
