/*
 * Turns the measures of a tube into an outline of radii and heights, and lets Revolve make the
 * closed body of it. Both the pillar and its bore take the inner radius from Sound, so they fit
 * each other even when the wanted one was too large.
 */
#include "VexelCAD/library/bars/Pillar.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"

TPillarTubeParams TPillarTubeParams::On(float radius, float wall) {
    TPillarTubeParams params;
    params.PillarOuterRadii = params.PillarHeight = radius;
    params.PillarInnerRadii = std::max(radius - wall, 0.1f);
    return params;
}

TPillarTubeParams TPillarTubeParams::Sound() const {
    TPillarTubeParams sound = *this;
    // The inner radius comes first, as the rounding depends on the wall that it leaves. With radii
    // of 1.75 and 2.95 and a height of 4.9 the rounding may be at most 0.6, half the wall.
    sound.PillarInnerRadii = std::min(PillarInnerRadii, PillarOuterRadii - 0.1f);
    sound.PillarTopRoundness =
        std::clamp(PillarTopRoundness, 0.f, std::min(PillarOuterRadii - sound.PillarInnerRadii, PillarHeight) / 2);
    return sound;
}

namespace bars {

xPolyDataPtr MakePillar(const TPillarTubeParams& wanted, const ml::frame& place) {
    const TPillarTubeParams p = wanted.Sound();
    const double bottom = p.PillarOffset, top = bottom + p.PillarHeight, inner = p.PillarInnerRadii,
                 outer = p.PillarOuterRadii, round = p.PillarTopRoundness;
    Outline outline{{inner, bottom}, {outer, bottom}, {outer, top - round}};
    // Without a rounding all points of the arc fall on the corner, and Revolve drops them.
    AddArc(outline, {outer - round, top - round}, round, 0, std::numbers::pi / 2);
    outline.push_back({inner, top});
    return Revolve(outline, place);
}

xPolyDataPtr MakeBore(const TPillarTubeParams& params, const ml::frame& place, float below, float above) {
    const double bottom = params.PillarOffset - below, top = params.PillarOffset + params.PillarHeight + above,
                 radius = params.Sound().PillarInnerRadii;
    return Revolve({{0, bottom}, {radius, bottom}, {radius, top}, {0, top}}, place);
}

}  // namespace bars
