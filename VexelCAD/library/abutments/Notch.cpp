/*
 * Builds the body of a notch and sets it on an abutment's post. MakeNotch picks a place on the
 * post's wall and hands it to PlaceNotch, which works out a frame, while ReshapeNotch reads the
 * frame back from a body. Both end in Build, and ReshapeNotch and AxisOfNotch rely on the order of
 * its points, so that order can't change alone.
 */
#include "VexelCAD/library/abutments/Notch.h"

#include <algorithm>
#include <numbers>

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

constexpr int Around = 80;

/// Along x, across y, and open at its upper end.
xPolyDataPtr Build(const TAbutmentNotchParams& params, const ml::frame& place) {
    constexpr int Steps = 10;
    constexpr float Thinnest = 0.01f;  // so that even one that cuts nothing keeps its place
    // The rounding stops at 99% of half the thickness, so the lowest ring never shrinks to a point
    // and ReshapeNotch can still read x from it. With the defaults half is 0.5, round 0.495 and
    // the lowest radius 0.005.
    const double half = std::max(params.Thickness, Thinnest) / 2,
                 round = std::min<double>(params.Roundness, 0.99 * half);
    const double straight = std::max(0.f, params.Width - 2 * params.Roundness) / 2;
    Rings rings;
    const auto add = [&](double radius, double height) {
        Ring& ring = rings.emplace_back();
        for (int i = 0; i < Around; ++i) {
            const double angle = 2 * std::numbers::pi * (i + 0.5) / Around - std::numbers::pi / 2;
            const double end = i < Around / 2 ? straight : -straight;
            ring.push_back(place.Out({end + radius * std::cos(angle), radius * std::sin(angle), height}));
        }
    };
    for (int i = 0; i <= Steps; ++i) {
        const double angle = std::numbers::pi / 2 * i / Steps;
        add(half - round + round * std::sin(angle), round * (1 - std::cos(angle)));
    }
    add(half, params.Height);
    const vec3f below = place.Out({}), above = place.Out({0, 0, params.Height});
    return MakeSurface(rings, &below, &above);
}

}  // namespace

xPolyDataPtr PlaceNotch(const Plan& plan, const TAbutmentNotchParams& params, const vec3f& place, const vec3f& normal,
                        bool isAligned) {
    constexpr double Sunk = 0.3, Free = 0.3;  // of its height, below the place; mm above the margin
    constexpr double Level = 0.1;             // what faces the crown more closely has no side
    const Ring margin = Sample(plan.profile.controls.back());
    const vec3d direction(plan.direction);
    const auto across = [](const vec3d& way, const vec3d& axis) { return way - axis * dot(way, axis); };
    vec3d up = direction, out = across(vec3d(normal), up);
    // Here a `normal` of length 1 is within about 6 degrees of the crown's way. The side is then
    // taken from the middle of the margin, and close to that middle any side will do.
    if (length(out) < Level) {
        out = across(vec3d(place - Middle(margin)), up);
        if (length(out) < Level) out = Frame({}, plan.direction).x;
    } else if (!isAligned) {
        out = vec3d(normal);
        up = normalized(across(direction, out));
    }
    const auto height = [&](const vec3f& p) { return dot(vec3d(p), direction); };
    const double lowest = height(std::ranges::max(margin, {}, height)) + Free;
    vec3d foot = vec3d(place) - up * (Sunk * params.Height);
    // Lifts the foot along `up` until it is 0.3 mm above the margin's highest point. An aligned
    // notch 4 mm high, placed 1 mm above that point, starts 0.2 mm below it and rises by 0.5 mm.
    foot += up * (std::max(0., lowest - dot(foot, direction)) / std::max(Level, dot(up, direction)));
    out = normalized(out);
    return Build(params, {foot, cross(up, out), out * -1., up});
}

xPolyDataPtr MakeNotch(const Plan& plan, const TAbutmentNotchParams& params, const vec3f& side) {
    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    const auto facing = [&](const vec3f& p) { return dot(normalized(p - post.top), side); };
    const vec3f wall = std::ranges::max(post.rings[(post.wall + post.wallEnd) / 2], {}, facing);
    return PlaceNotch(plan, params, wall, wall - post.top);
}

/// The middles of both ends are its last points.
vec3f AxisOfNotch(xPolyData& notch) {
    const auto points = notch.Points();
    return normalized(points.back() - points[points.size() - 2]);
}

xPolyDataPtr ReshapeNotch(xPolyData* notch, const TAbutmentNotchParams& params) {
    const auto points = notch->Points();
    // The first half of each ring lies towards x.
    const vec3d foot(points[points.size() - 2]), z(AxisOfNotch(*notch));
    vec3d x;
    // Across the slot the points cancel out, and along it both halves add up, so the sum points
    // along x even after the body was turned.
    for (int i = 0; i < Around; ++i) x += (vec3d(points[i]) - foot) * (i < Around / 2 ? 1. : -1.);
    x = normalized(x - z * dot(x, z));
    return Build(params, {foot, x, cross(z, x), z});
}

}  // namespace abutments
