/*
 * Builds the sleeve for a screw and the two bodies that clear its way, each as an outline that
 * Revolve turns around the axis. BoreOf gives the inner side from the top down to height 0, and
 * MakeScrewSeat and MakeSeatWay both go on from its last point, so sleeve and bore match.
 * MakeScrewWay instead measures the screw's own mesh.
 */
#include "VexelCAD/library/bars/ScrewSeat.h"

#include <map>
#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"
#include "VexelCAD/library/remesh/Subdivide.h"

namespace bars {

namespace {

constexpr double Above = 30;  // out of any denture

double Tan(double degrees) {
    return std::tan(degrees * std::numbers::pi / 180);
}

/// What a screw goes through, from the top down.
Outline BoreOf(const TParametricScrewSeatParams& p, double top) {
    const double head = p.HeadDiameter / 2, collar = p.CollarDiameter / 2;
    // The chamfer takes at most half the collar's height. With the default measures the bore opens
    // from a radius of 1.35 to 1.6 at the foot, and the cone rises by 0.2, from 5 to 5.2.
    const double chamfer = std::min(p.ChamferHeigth, p.CollarHeight / 2), bore = collar + chamfer / Tan(p.ChamferAngle);
    const double cone = std::max(0., head - collar) * Tan(p.SeatAngle);
    return {{head, std::max<double>(top, p.CollarHeight + cone + p.HeadHeight)},
            {head, p.CollarHeight + cone},
            {collar, p.CollarHeight},
            {collar, chamfer},
            {bore, 0}};
}

}  // namespace

TParametricScrewSeatParams SeatFor(const ml::vec3d& size) {
    constexpr float Around = 0.4f;
    // To hundredths. A size of 2.3 by 2.3 by 8 gives heights of 2, a collar 2.3 wide and a head
    // 2.7 wide.
    const auto rounded = [](double value) { return static_cast<float>(std::round(value * 100) / 100); };
    TParametricScrewSeatParams params;
    params.HeadHeight = params.CollarHeight = rounded(size.z / 4);
    params.CollarDiameter = rounded((size.x + size.y) / 2);
    params.HeadDiameter = params.CollarDiameter + Around;
    return params;
}

Result<xPolyDataPtr> MakeScrewSeat(const TParametricScrewSeatParams& p, const ml::frame& place) {
    constexpr double Wall = 0.3;  // around the head, at least
    const double head = p.HeadDiameter / 2, collar = p.CollarDiameter / 2, base = p.BaseDiameter / 2;
    const double wide = base + p.BaseAngledHeight / Tan(p.BaseAngle), foot = p.BaseAngledHeight + p.BaseHeight;
    Outline outline = BoreOf(p, foot + Wall);
    if (outline.back()[0] >= base)
        return Fail(Failure::Kind::BadInput, "The base of the screw seat is narrower than the bore in it.");
    // The outer wall goes out further above the base when the head would otherwise have less than
    // `Wall` around it. When the base is wide enough, two points of the wall coincide and Revolve
    // drops one.
    const double top = outline.front()[1], outside = std::max(wide, std::max(head, collar) + Wall);
    const Outline wall{{base, 0}, {wide, p.BaseAngledHeight}, {wide, foot}, {outside, foot}, {outside, top}};
    outline.insert(outline.end(), wall.begin(), wall.end());
    return Revolve(outline, place);
}

xPolyDataPtr MakeSeatWay(const TParametricScrewSeatParams& params, const ml::frame& place) {
    constexpr double Below = 0.5;
    Outline outline = BoreOf(params, Above);
    const double bore = outline.back()[0];
    for (const ml::plane::point& end : {ml::plane::point{bore, -Below}, {0, -Below}, {0, Above}})
        outline.push_back(end);
    return Revolve(outline, place);
}

xPolyDataPtr MakeScrewWay(xPolyData& screw, const ml::frame& place) {
    constexpr double Around = 0.1, Step = 0.1;
    const xPolyDataPtr fine = MakePolyData();
    // Only points are measured below, so long triangles are split first, or they would pass
    // through a slice without leaving a point in it. If that fails, the screw's own points have to
    // do.
    if (!xMeshLibrary::AdaptiveSubdivide(&screw, fine.get(), 2 * Step)) fine->DeepCopy(&screw);
    std::map<int, double> widest;  // by height
    for (const ml::vec3f& p : fine->Points()) {
        const ml::vec3d own = place.In(p);
        // Rounding down keeps slices below the origin apart from those above: a height of -0.05
        // falls into slice -1.
        double& radius = widest[static_cast<int>(std::floor(own.z / Step))];
        radius = std::max(radius, std::hypot(own.x, own.y) + Around);
    }
    Outline outline{{0, Above}, {0, widest.begin()->first * Step - Around}};
    double radius = 0;
    for (const auto& [height, own] : widest) {
        // From the lowest slice up only a wider one counts, so nothing above is narrower than what
        // has to pass through it. Slices 0, 1 and 2 with radii 1.1, 0.9 and 1.3 give a step to 1.1
        // at -0.1 and one to 1.3 at 0.1.
        if (own <= radius) continue;
        const double from = height * Step - Around;
        if (radius > 0) outline.push_back({radius, from});
        outline.push_back({radius = own, from});
    }
    outline.push_back({radius, Above});
    return Revolve(outline, place);
}

}  // namespace bars
