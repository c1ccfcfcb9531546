#include "VexelCAD/library/abutments/Notch.h"

#include <algorithm>
#include <numbers>

using ml::vec3d;
using ml::vec3f;

namespace abutments {

xPolyDataPtr MakeNotch(const Plan& plan) {
    const TAbutmentNotchParams& params = plan.notch;
    constexpr int Around = 80, Steps = 10;
    constexpr double Deep = 0.6;  // in the wall
    const double half = params.Thickness / 2, round = std::min<double>(params.Roundness, 0.99 * half);
    const double straight = std::max(0.f, params.Width - 2 * params.Roundness) / 2;

    const Post post = SamplePost(plan.profile.controls.back(), plan.post, plan.direction, plan.params);
    const vec3d up(plan.direction), wall(post.rings[(post.wall + post.wallEnd) / 2].front()), top(post.top);
    vec3d out = wall - top;
    out = normalized(out - up * dot(out, up));
    const vec3d side = cross(up, out), foot = wall + out * (straight + half - Deep);
    const auto place = [&](double x, double y, double z) { return vec3f(foot + out * x + side * y + up * z); };

    Rings rings;
    const auto add = [&](double radius, double height) {
        Ring& ring = rings.emplace_back();
        for (int i = 0; i < Around; ++i) {
            const double angle = 2 * std::numbers::pi * (i + 0.5) / Around - std::numbers::pi / 2;
            const double end = i < Around / 2 ? straight : -straight;
            ring.push_back(place(end + radius * std::cos(angle), radius * std::sin(angle), height));
        }
    };
    for (int i = 0; i <= Steps; ++i) {
        const double angle = std::numbers::pi / 2 * i / Steps;
        add(half - round + round * std::sin(angle), round * (1 - std::cos(angle)));
    }
    add(half, params.Height);
    const vec3f below = place(0, 0, 0), above = place(0, 0, params.Height);
    return MakeSurface(rings, &below, &above);
}

}  // namespace abutments
