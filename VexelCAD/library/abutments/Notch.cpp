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
    const double half = params.Thickness / 2, round = std::min<double>(params.Roundness, 0.99 * half);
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

xPolyDataPtr MakeNotch(const Plan& plan, const TAbutmentNotchParams& params, const vec3f& from) {
    constexpr double Sunk = 0.3, Free = 0.3;  // of its height, below the middle of the wall; mm above the margin
    const Ring& margin = plan.profile.controls.back();
    const Post post = SamplePost(margin, plan.post, plan.direction, plan.params);
    const vec3d up(plan.direction), top(post.top);
    const Ring& ring = post.rings[(post.wall + post.wallEnd) / 2];
    const auto facing = [&](const vec3f& p) { return dot(normalized(p - post.top), from); };
    const vec3d wall(std::ranges::max(ring, {}, facing));
    vec3d out = wall - top;
    out = normalized(out - up * dot(out, up));
    const auto height = [&](const vec3f& p) { return dot(vec3d(p), up); };
    const double lowest = height(std::ranges::max(Sample(margin), {}, height)) + Free;
    const vec3d foot = wall + up * std::max<double>(-Sunk * params.Height, lowest - dot(wall, up));
    return Build(params, {foot, cross(up, out), out * -1., up});
}

xPolyDataPtr ReshapeNotch(xPolyData* notch, const TAbutmentNotchParams& params) {
    const auto points = notch->Points();
    // The middles of both ends come last, and the first half of each ring lies towards x.
    const vec3d foot(points[points.size() - 2]), z = normalized(vec3d(points.back()) - foot);
    vec3d x;
    for (int i = 0; i < Around; ++i) x += (vec3d(points[i]) - foot) * (i < Around / 2 ? 1. : -1.);
    x = normalized(x - z * dot(x, z));
    return Build(params, {foot, x, cross(z, x), z});
}

}  // namespace abutments
