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
    sound.PillarInnerRadii = std::min(PillarInnerRadii, PillarOuterRadii - 0.1f);
    sound.PillarTopRoundness =
        std::clamp(PillarTopRoundness, 0.f, std::min(PillarOuterRadii - sound.PillarInnerRadii, PillarHeight) / 2);
    return sound;
}

namespace bars {

constexpr double Quarter = std::numbers::pi / 2;

xPolyDataPtr MakePillar(const TPillarTubeParams& wanted, const ml::frame& place) {
    const TPillarTubeParams p = wanted.Sound();
    const double bottom = p.PillarOffset, top = bottom + p.PillarHeight, inner = p.PillarInnerRadii,
                 outer = p.PillarOuterRadii, round = p.PillarTopRoundness;
    Outline outline{{inner, bottom}, {outer, bottom}, {outer, top - round}};
    AddArc(outline, {outer - round, top - round}, round, 0, Quarter);
    outline.push_back({inner, top});
    return Revolve(outline, place);
}

xPolyDataPtr MakeBore(const TPillarTubeParams& params, const ml::frame& place, float below, float above) {
    const double bottom = params.PillarOffset - below, top = params.PillarOffset + params.PillarHeight + above,
                 radius = params.Sound().PillarInnerRadii;
    return Revolve({{0, bottom}, {radius, bottom}, {radius, top}, {0, top}}, place);
}

abutments::Ring MakeCircle(double radius, double height, const ml::frame& place) {
    abutments::Ring ring;
    for (int i = 0; i < abutments::Columns; ++i) {
        const double angle = 2 * std::numbers::pi * i / abutments::Columns;
        ring.push_back(place.Out({radius * std::cos(angle), radius * std::sin(angle), height}));
    }
    return ring;
}

xPolyDataPtr MakeCap(const TSpacerParams& p, const ml::frame& place) {
    constexpr double Least = 0.05;
    const double flange = p.BottomExtRadii, wall = std::clamp<double>(p.BottomIntRadii, Least, flange),
                 top = std::clamp<double>(p.TopRadii, Least, wall), high = p.BottomOffset + std::max(0.5f, p.Height);
    const double edge = std::min<double>(p.BottomExtRoundness, (flange - wall) / 2),
                 fillet = std::min<double>(p.BottomIntRoundness, flange - wall - edge),
                 round = std::min<double>(p.TopRoundness, top - Least);
    Outline outline{{flange, p.BottomOffset - edge - p.BottomExtension}, {flange, p.BottomOffset - edge}};
    AddArc(outline, {flange - edge, p.BottomOffset - edge}, edge, 0, Quarter);
    outline.push_back({wall + fillet, p.BottomOffset});
    AddArc(outline, {wall + fillet, p.BottomOffset + fillet}, fillet, 3 * Quarter, 2 * Quarter);
    outline.push_back({top, high - round});
    AddArc(outline, {top - round, high - round}, round, 0, Quarter);
    abutments::Rings rings;
    constexpr double Same = 1e-4;
    for (std::size_t i = 0; i < outline.size(); ++i) {
        const auto& [radius, height] = outline[i];
        if (i > 0 && std::hypot(radius - outline[i - 1][0], height - outline[i - 1][1]) < Same) continue;
        rings.push_back(MakeCircle(radius, height, place));
    }
    const ml::vec3f tip = place.Out({0, 0, high});
    return abutments::MakeSurface(rings, nullptr, &tip);
}

abutments::Ring RimOf(xPolyData& cap) {
    const auto points = cap.Points();
    return {points.begin(), points.begin() + abutments::Columns};
}

}  // namespace bars
