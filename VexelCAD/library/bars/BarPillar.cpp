/*
 * Finds how high the bar reaches near the screw channel and builds a wall around the channel up to
 * just under that, for plans of type 0. Heights count from the seat's platform along its axis up
 * to the bend, and from there along the channel's own direction.
 */
#include "VexelCAD/library/bars/BarPillar.h"

#include <algorithm>

using ml::vec3f;

namespace bars {

std::vector<xPolyDataPtr> MakePillar(const abutments::Plan& plan, xPolyData* bar) {
    constexpr float Wall = 0.8f, UnderTop = 0.25f, OverMargin = 0.3f, UnderBend = 0.1f;
    if (plan.type != 0) return {};
    const auto [bend, direction] = abutments::FindChannel(plan.seat, plan.channel);
    const float foot = dot(bend - plan.seat.platform, plan.seat.axis);
    float top = -1;
    for (const vec3f& p : bar->Points())
        if (abutments::DistanceToChannel(plan.seat, plan.channel, p) < Wall)
            top = std::max(top, foot + dot(p - bend, direction));
    float low = 0;
    for (const vec3f& p : plan.profile.controls.back())
        low = std::max(low, dot(p - plan.seat.platform, plan.seat.axis) + OverMargin);
    // With such a channel the wall has to begin at least 0.1 below the bend, even where the margin
    // lies higher.
    if (plan.channel.Inclined || plan.channel.Parametric) low = std::min(low, foot - UnderBend);
    if (top - UnderTop < low + OverMargin) return {};
    return abutments::MakeScrewChannel(plan.seat, plan.channel, -low, top - UnderTop, Wall);
}

}  // namespace bars
