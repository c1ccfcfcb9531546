/*
 * Fits a circle to a closed rim: the middle and the normal come first, then the radius from the
 * length around, and last a check that the points lie near that circle.
 */
#include "VexelCAD/library/abutments/Opening.h"

#include <cmath>

using ml::vec3d;

std::optional<abutments::Seat> abutments::FindOpening(std::span<const ml::vec3f> rim, const ml::vec3f& out) {
    constexpr double Even = 0.15;  // mm, as scanners and hands are
    if (rim.size() < 3) return {};
    // By lengths, so that it doesn't matter where the points are dense.
    vec3d middle, normal;
    double around = 0;
    const auto next = [&](std::size_t i) { return vec3d(rim[(i + 1) % rim.size()]); };
    for (std::size_t i = 0; i < rim.size(); ++i) {
        const vec3d p(rim[i]);
        const double step = distance(p, next(i));
        middle += (p + next(i)) * (step / 2);
        around += step;
    }
    if (around <= 0) return {};
    middle = middle / around;
    for (std::size_t i = 0; i < rim.size(); ++i) normal += cross(vec3d(rim[i]) - middle, next(i) - middle);
    // Points along one line enclose no area, so they give no normal.
    if (length(normal) <= 0) return {};
    normal = normalized(normal);
    if (dot(normal, vec3d(out)) < 0) normal = -normal;
    const double radius = around / (2 * M_PI), count = static_cast<double>(rim.size());
    double uneven = 0;
    for (const ml::vec3f& p : rim) {
        const vec3d from = vec3d(p) - middle;
        const double high = dot(from, normal), wide = length(from - normal * high) - radius;
        uneven += (high * high + wide * wide) / count;
    }
    // This is a mean of squares, out of the plane and off the radius together, so a few bad points
    // among many can pass.
    if (std::sqrt(uneven) > Even) return {};
    return Seat{ml::vec3f(middle), ml::vec3f(normal), static_cast<float>(radius)};
}
