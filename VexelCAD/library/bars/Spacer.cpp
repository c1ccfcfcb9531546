#include "VexelCAD/library/bars/Spacer.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"

namespace bars {

TSpacerParams SpacerFor(float marginRadius, float room) {
    TSpacerParams params;
    params.BottomExtRadii = marginRadius + room;
    params.BottomIntRadii = params.TopRadii = marginRadius;
    params.Height = 1.25f * params.BottomExtRadii + 1;
    return params;
}

xPolyDataPtr MakeSpacer(const TSpacerParams& p, const ml::frame& place) {
    constexpr double Pi = std::numbers::pi, Least = 0.05;
    const double wall = std::max<double>(p.BottomIntRadii, Least), top = std::max<double>(p.TopRadii, Least);
    const double flange = std::max<double>(p.BottomExtRadii, wall), height = std::max<double>(p.Height, Least);
    const double low = std::max<double>(p.BottomOffset, Least), high = low + height, ledge = flange - wall;
    const double edge = std::min<double>(p.BottomExtRoundness, std::min(low, ledge / 2));
    const double fillet = std::min<double>(p.BottomIntRoundness, std::min(height / 2, ledge - edge));
    const double round = std::min<double>(p.TopRoundness, std::min(height / 2, top));
    Outline outline{{0, -p.BottomExtension}, {flange, -p.BottomExtension}, {flange, low - edge}};
    AddArc(outline, {flange - edge, low - edge}, edge, 0, Pi / 2);
    outline.push_back({wall + fillet, low});
    AddArc(outline, {wall + fillet, low + fillet}, fillet, 1.5 * Pi, Pi);
    outline.push_back({top, high - round});
    AddArc(outline, {top - round, high - round}, round, 0, Pi / 2);
    outline.push_back({0, high});
    return Revolve(outline, place);
}

}  // namespace bars
