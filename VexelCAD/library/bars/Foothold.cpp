/*
 * Remembers where a body stands by three of its own points, and later works the pose out again
 * from where those points have gone. TakeFoothold picks them far apart and stores their numbers
 * with their places in the part's frame. FindPlace needs the same point numbering, checks that the
 * triangle has kept its size, and then carries the frame over from the old triangle to the new
 * one.
 */
#include "VexelCAD/library/bars/Foothold.h"

#include <algorithm>

using ml::frame;
using ml::vec3d;
using ml::vec3f;

namespace bars {

namespace {

frame Through(const vec3d& a, const vec3d& b, const vec3d& c) {
    const vec3d x = normalized(b - a), z = normalized(cross(x, c - a));
    return {a, x, cross(z, x), z};
}

}  // namespace

Foothold TakeFoothold(xPolyData* body, const frame& place) {
    const auto points = body->Points();
    const auto farthest = [&](auto&& away) {
        return static_cast<int>(std::ranges::max_element(points, {}, away) - points.begin());
    };
    Foothold found;
    const vec3f a = points[0];
    // The first point keeps number 0, so the body needs at least one point. The wider the three
    // lie apart, the less rounding tilts the frame found from them.
    found.points[1] = farthest([&](const vec3f& p) { return distance2(p, a); });
    const vec3f b = points[found.points[1]];
    // The cross product's length grows with the distance from the line through the first two.
    found.points[2] = farthest([&](const vec3f& p) { return length2(cross(b - a, p - a)); });
    for (int i = 0; i < 3; ++i) found.places[i] = vec3f(place.In(points[found.points[i]]));
    return found;
}

std::optional<frame> FindPlace(xPolyData* body, const Foothold& foothold) {
    constexpr double Stretched = 0.01;  // mm
    const auto points = body->Points();
    std::array<vec3d, 3> own, now;
    for (int i = 0; i < 3; ++i) {
        if (foothold.points[i] < 0 || foothold.points[i] >= static_cast<int>(points.size())) return {};
        own[i] = vec3d(foothold.places[i]);
        now[i] = vec3d(points[foothold.points[i]]);
    }
    for (int i = 0; i < 3; ++i) {
        const int next = (i + 1) % 3;
        if (std::abs(distance(own[i], own[next]) - distance(now[i], now[next])) > Stretched) return {};
    }
    if (length(cross(own[1] - own[0], own[2] - own[0])) == 0) return {};
    const frame before = Through(own[0], own[1], own[2]), after = Through(now[0], now[1], now[2]);
    // Takes a point of the part's frame into the triangle's axes, then out again along the
    // triangle as it lies now.
    const auto carry = [&](const vec3d& p) {
        const vec3d in = before.In(vec3f(p));
        return after.origin + after.x * in.x + after.y * in.y + after.z * in.z;
    };
    const vec3d origin = carry({});
    return frame{origin, carry({1, 0, 0}) - origin, carry({0, 1, 0}) - origin, carry({0, 0, 1}) - origin};
}

}  // namespace bars
