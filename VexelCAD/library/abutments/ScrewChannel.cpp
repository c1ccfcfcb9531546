/*
 * Describes the screw channel in two ways: as a distance from a place to its wall, and as closed
 * bodies. Both start from the bend and direction that FindChannel gives and tell apart three
 * forms: straight, inclined and parametric. The bodies are drawn up as rings in a frame on the
 * platform or at the bend and closed by MakeSurface. A change to a radius or to the bend has to be
 * made for the distance and the bodies alike.
 */
#include "VexelCAD/library/abutments/ScrewChannel.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/abutments/Rings.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

constexpr double Degree = std::numbers::pi / 180;
constexpr int Around = 150;
constexpr double Overlap = 0.3;  ///< of a straight channel's foot and what is moved aside above it

/// Of the bend above the platform.
float BendHeight(const TPillarParams& params) {
    return (params.Parametric ? params.ScrewH + params.ScrewV / 2 : params.BottomRadius) + params.VerticalOffset;
}

/// Turns an outline of radii and heights about z. Both halves stand `split` apart.
xPolyDataPtr Turn(const Frame& frame, const std::vector<std::pair<double, double>>& outline, double split) {
    Rings rings;
    for (const auto& [radius, height] : outline) {
        Ring& ring = rings.emplace_back();
        for (int i = 0; i < Around; ++i) {
            // The half step keeps points off 0 and 180 degrees, so that each half gets 75 of them
            // and the split falls between two.
            const double angle = 2 * std::numbers::pi * (i + 0.5) / Around;
            const double side = i < Around / 2 ? split / 2 : -split / 2;
            ring.push_back(frame.Out({radius * std::cos(angle), radius * std::sin(angle) + side, height}));
        }
    }
    const vec3f below = frame.Out({0, 0, outline.front().second}), above = frame.Out({0, 0, outline.back().second});
    return MakeSurface(rings, &below, &above);
}

/// Upright below, then cut off by a slanting plane, from which on it leans.
xPolyDataPtr MakeParametric(const Seat& seat, const TPillarParams& params, double below, double above, double wider) {
    constexpr double Least = 0.01;
    const Frame frame(seat.platform, seat.axis);
    const ScrewChannel channel = FindChannel(seat, params);
    const vec3d lean = frame.In(seat.platform + channel.direction);
    const double radius = params.ScrewRadius + wider, tilt = std::acos(std::clamp(lean.z, -1., 1.));
    // Never 0, even if the channel is to end below its bend, as the last ring must lie beyond the
    // slanting one.
    const double reach = std::max(Least, above - BendHeight(params));
    // x is the side it leans to. Without a tilt there is none, and normalizing a zero vector would
    // fail, so a fixed one is taken.
    const vec3d flat(lean.x, lean.y, 0), x = length(flat) > 1e-6 ? normalized(flat) : vec3d(1, 0, 0);
    const vec3d y(-x.y, x.x, 0), z(0, 0, 1), foot = z * (params.ScrewH + params.VerticalOffset);
    const vec3d aside = frame.In(seat.platform + params.Aside), corner = foot + aside + x * radius,
                end = frame.In(channel.bend) + lean * reach;
    Rings rings(4 + (params.ScrewType == 2));
    for (int i = 0; i < Around; ++i) {
        const double angle = 2 * std::numbers::pi * (i + 0.5) / Around;
        const vec3d out = x * (radius * std::cos(angle)) + y * (radius * std::sin(angle));
        // With ScrewV at 0.3 the plane rises from 0 on the side of the lean over 0.15 to 0.3
        // opposite. Least keeps it off the foot's ring where the rise is 0.
        const vec3d slant = foot + aside + out + z * (params.ScrewV * (1 - std::cos(angle)) / 2 + Least);
        std::vector<vec3d> column{out - z * below, foot + out, slant};
        if (params.ScrewType == 2) {
            const vec3d in = out - x * radius;
            const double way = dot(in, x), narrowed = std::clamp(reach / params.ScrewL, Least, 1.);
            // A circle square to the lean, ScrewL farther out, that touches the line from `corner`
            // along the lean.
            const vec3d round =
                corner + lean * params.ScrewL + (in - x * way) + (x * std::cos(tilt) - z * std::sin(tilt)) * way;
            // Goes only as far towards the circle as the channel reaches: with 5 of 20 mm a
            // quarter of the way.
            column.push_back(slant + (round - slant) * narrowed);
            column.push_back(column.back() + lean * std::max(Least, reach - params.ScrewL));
        } else {
            // Each column ends in the plane through `end` square to the lean, which makes the end
            // flat although the start slants.
            column.push_back(slant + lean * std::max(Least, dot(end - slant, lean)));
        }
        for (std::size_t ring = 0; ring < rings.size(); ++ring) rings[ring].push_back(frame.Out(column[ring]));
    }
    const vec3f low = Middle(rings.front()), high = Middle(rings.back());
    return MakeSurface(rings, &low, &high);
}

}  // namespace

ScrewChannel FindChannel(const Seat& seat, const TPillarParams& params) {
    const vec3f bend = seat.platform + seat.axis * BendHeight(params) + params.Aside;
    if (!params.Inclined && !params.Parametric) return {bend, seat.axis};
    const double tilt = params.Inclination * Degree, turn = params.Rotation * Degree;
    const Frame frame({}, seat.axis);
    // In the seat's frame a Rotation of 0 leans towards -y and one of 90 degrees towards +x. An
    // Inclination of 30 with no Rotation gives (0, -0.5, 0.87).
    return {bend, frame.Out({std::sin(turn) * std::sin(tilt), -std::cos(turn) * std::sin(tilt), std::cos(tilt)})};
}

float FarthestAside(const TPillarParams& params) {
    constexpr float Driver = 1;  // half as wide as its shaft
    // By default 1.5 - 1 = 0.5 mm, or 2 - 1 = 1 for a parametric one; 0 if it is narrower than the
    // driver.
    return std::max(0.f, (params.Parametric ? params.ScrewRadius : params.SlotRadii) - Driver);
}

double DistanceToChannel(const Seat& seat, const TPillarParams& params, const vec3f& place) {
    const auto [bend, direction] = FindChannel(seat, params);
    const auto beside = [&](const vec3f& from, const vec3f& way) { return length(cross(place - from, way)); };
    const double along = dot(place - bend, direction), below = dot(place - bend, seat.axis);
    // The foot stays on the implant's axis while the part above is moved aside. The nearer one
    // counts, and 1e9 rules out a part that doesn't exist at this height.
    if (!params.Inclined && !params.Parametric)
        return std::min(below <= 0 ? beside(seat.platform, seat.axis) : 1e9,
                        below >= -Overlap ? beside(bend, seat.axis) : 1e9) -
               params.SlotRadii;
    const double straight = params.Parametric ? params.ScrewRadius : params.SlotRadii;
    // Below the bend it is upright; beside it both parts count.
    const double upright = below <= 0 ? beside(seat.platform, seat.axis) - straight : 1e9;
    if (params.Parametric) return std::min(upright, along >= 0 ? beside(bend, direction) - straight : 1e9);
    // By default a place 4.1 mm along is half way through the transition, where the radius is
    // 1.5125.
    const double narrow = std::clamp((along - params.BottomHeight) / params.TransitionHeight, 0., 1.);
    const double radius = params.BottomRadius + (params.TopRadius - params.BottomRadius) * narrow;
    // Behind the bend the wall is the round end, so the distance is that to a sphere.
    const double leaning = along >= 0 ? beside(bend, direction) - radius : distance(place, bend) - params.BottomRadius;
    return std::min(upright, leaning - params.SplitWidth / 2);
}

std::vector<xPolyDataPtr> MakeScrewChannel(const Seat& seat, const TPillarParams& params, float below, float above,
                                           float wider) {
    std::vector<xPolyDataPtr> bodies;
    if (params.Parametric) {
        bodies.push_back(MakeParametric(seat, params, below, above, wider));
        return bodies;
    }
    const auto [bend, direction] = FindChannel(seat, params);
    const double straight = params.SlotRadii + wider, foot = BendHeight(params);
    const bool isMoved = !params.Inclined && above > foot && length(params.Aside) > 0;
    const double end = params.Inclined || isMoved ? foot : above;
    bodies.push_back(Turn(Frame(seat.platform, seat.axis), {{straight, -below}, {straight, end}}, 0));
    // Starts a little below the bend, so that the two bodies overlap instead of merely touching.
    if (isMoved) bodies.push_back(Turn(Frame(bend, seat.axis), {{straight, -Overlap}, {straight, above - foot}}, 0));
    if (!params.Inclined) return bodies;
    constexpr int Steps = 20;
    const double bottom = params.BottomRadius + wider, top = params.TopRadius + wider;
    std::vector<std::pair<double, double>> outline;
    // Starts at 1, as a ring of radius 0 would be a single point. Turn closes the bowl with a tip
    // instead.
    for (int i = 1; i <= Steps; ++i) {
        const double angle = std::numbers::pi / 2 * i / Steps;
        outline.emplace_back(bottom * std::sin(angle), -bottom * std::cos(angle));
    }
    const double rest = above - foot, narrow = params.BottomHeight + params.TransitionHeight;
    outline.emplace_back(bottom, params.BottomHeight);
    // Only a channel that outlasts the transition gets a ring at its end; a shorter one stops
    // within the cone.
    if (rest > narrow) outline.emplace_back(top, narrow);
    // With 4.1 mm left the last ring has half the narrowing. The lower bounds keep it above the
    // ring at BottomHeight when hardly anything is left.
    const double part = std::clamp((rest - params.BottomHeight) / params.TransitionHeight, 0.01, 1.);
    outline.emplace_back(bottom + (top - bottom) * part, std::max(rest, params.BottomHeight + 0.1));
    bodies.push_back(Turn(Frame(bend, direction), outline, params.SplitWidth));
    return bodies;
}

}  // namespace abutments
