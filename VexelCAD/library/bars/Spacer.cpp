/*
 * Draws the outside of a cap on a flange as one outline from the flange's edge up to the axis, and
 * makes two things of it. MakeSpacer closes it below and revolves it into a solid, while MakeCap
 * puts circles on it and leaves the bottom open. RimOf relies on MakeCap handing over the rim
 * first.
 */
#include "VexelCAD/library/bars/Spacer.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"

namespace bars {

TSpacerParams SpacerFor(float marginRadius, float room) {
    TSpacerParams params;
    params.BottomExtRadii = marginRadius + room;
    params.BottomIntRadii = params.TopRadii = marginRadius;
    // A margin radius of 2 with 0.5 of room gives a flange radius of 2.5 and a height of 4.125.
    params.Height = 1.25f * params.BottomExtRadii + 1;
    return params;
}

namespace {

/// From the edge of the flange up to the axis.
Outline MakeOutside(const TSpacerParams& p, double low) {
    constexpr double Pi = std::numbers::pi, Least = 0.05;
    const double wall = std::max<double>(p.BottomIntRadii, Least), top = std::max<double>(p.TopRadii, Least);
    const double flange = std::max<double>(p.BottomExtRadii, wall), height = std::max<double>(p.Height, Least);
    const double high = low + height, ledge = flange - wall;
    // The outer edge is rounded first and may use half the ledge; the fillet gets what is left.
    // Without a ledge both are zero, however much was asked for.
    const double edge = std::min<double>(p.BottomExtRoundness, std::min(low, ledge / 2));
    const double fillet = std::min<double>(p.BottomIntRoundness, std::min(height / 2, ledge - edge));
    const double round = std::min<double>(p.TopRoundness, std::min(height / 2, 0.9 * top));
    Outline outline{{flange, low - edge}};
    AddArc(outline, {flange - edge, low - edge}, edge, 0, Pi / 2);
    outline.push_back({wall + fillet, low});
    // Runs backwards, from the ledge to the wall, which makes this rounding hollow.
    AddArc(outline, {wall + fillet, low + fillet}, fillet, 1.5 * Pi, Pi);
    outline.push_back({top, high - round});
    AddArc(outline, {top - round, high - round}, round, 0, Pi / 2);
    outline.push_back({0, high});
    return outline;
}

}  // namespace

xPolyDataPtr MakeSpacer(const TSpacerParams& p, const ml::frame& place) {
    constexpr float Thinnest = 0.05f;
    // The flange keeps some thickness here even for an offset of zero, unlike in the cap, where it
    // may vanish.
    Outline outline = MakeOutside(p, std::max(p.BottomOffset, Thinnest));
    outline.insert(outline.begin(), {{0, -p.BottomExtension}, {outline.front()[0], -p.BottomExtension}});
    return Revolve(outline, place);
}

xPolyDataPtr MakeCap(const TSpacerParams& params, const ml::frame& place) {
    TSpacerParams p = params;
    // The order matters: the top is held to the wall after the wall was held to the flange, so no
    // radius is larger than the one below it.
    p.BottomIntRadii = std::min(p.BottomIntRadii, p.BottomExtRadii);
    p.TopRadii = std::min(p.TopRadii, p.BottomIntRadii);
    const Outline outside = MakeOutside(p, std::max(0.f, p.BottomOffset));
    const auto& [flange, low] = outside.front();
    abutments::Rings rings{MakeCircle(flange, low - p.BottomExtension, place)};
    ml::plane::point last{flange, low - p.BottomExtension};
    constexpr double Same = 1e-4;
    for (const auto& [radius, height] : std::span(outside).first(outside.size() - 1)) {
        // Compared with the last circle that was kept. Without an offset or an extension the
        // flange's edge falls on the rim and is skipped.
        if (std::hypot(radius - last[0], height - last[1]) < Same) continue;
        rings.push_back(MakeCircle(radius, height, place));
        last = {radius, height};
    }
    const ml::vec3f tip = place.Out({0, 0, outside.back()[1]});
    return abutments::MakeSurface(rings, nullptr, &tip);
}

abutments::Ring RimOf(xPolyData& cap) {
    // Holds as long as the cap's points keep the numbers they were made with.
    const auto points = cap.Points();
    return {points.begin(), points.begin() + abutments::Columns};
}

abutments::Ring MakeCircle(double radius, double height, const ml::frame& place) {
    abutments::Ring ring;
    for (int i = 0; i < abutments::Columns; ++i) {
        const double angle = 2 * std::numbers::pi * i / abutments::Columns;
        ring.push_back(place.Out({radius * std::cos(angle), radius * std::sin(angle), height}));
    }
    return ring;
}

}  // namespace bars
