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

/// Turns an outline of radii and heights about z. Both halves stand `split` apart.
xPolyDataPtr Turn(const Frame& frame, const std::vector<std::pair<double, double>>& outline, double split) {
    Rings rings;
    for (const auto& [radius, height] : outline) {
        Ring& ring = rings.emplace_back();
        for (int i = 0; i < Around; ++i) {
            const double angle = 2 * std::numbers::pi * (i + 0.5) / Around;
            const double side = i < Around / 2 ? split / 2 : -split / 2;
            ring.push_back(frame.Out({radius * std::cos(angle), radius * std::sin(angle) + side, height}));
        }
    }
    const vec3f below = frame.Out({0, 0, outline.front().second}), above = frame.Out({0, 0, outline.back().second});
    return MakeSurface(rings, &below, &above);
}

}  // namespace

ScrewChannel FindChannel(const Seat& seat, const TPillarParams& params) {
    const vec3f bend = seat.platform + seat.axis * (params.BottomRadius + params.VerticalOffset);
    if (!params.Inclined) return {bend, seat.axis};
    const double tilt = params.Inclination * Degree, turn = params.Rotation * Degree;
    const Frame frame({}, seat.axis);
    return {bend, frame.Out({std::sin(turn) * std::sin(tilt), -std::cos(turn) * std::sin(tilt), std::cos(tilt)})};
}

std::vector<xPolyDataPtr> MakeScrewChannel(const Seat& seat, const TPillarParams& params, float below, float above,
                                           float wider) {
    const auto [bend, direction] = FindChannel(seat, params);
    const double straight = params.SlotRadii + wider;
    std::vector<xPolyDataPtr> bodies;
    const double end = params.Inclined ? ml::distance(bend, seat.platform) : above;
    bodies.push_back(Turn(Frame(seat.platform, seat.axis), {{straight, -below}, {straight, end}}, 0));
    if (!params.Inclined) return bodies;
    constexpr int Steps = 20;
    const double bottom = params.BottomRadius + wider, top = params.TopRadius + wider;
    std::vector<std::pair<double, double>> outline;
    for (int i = 1; i <= Steps; ++i) {
        const double angle = std::numbers::pi / 2 * i / Steps;
        outline.emplace_back(bottom * std::sin(angle), -bottom * std::cos(angle));
    }
    const double rest = above - length(bend - seat.platform), narrow = params.BottomHeight + params.TransitionHeight;
    outline.emplace_back(bottom, params.BottomHeight);
    if (rest > narrow) outline.emplace_back(top, narrow);
    const double part = std::clamp((rest - params.BottomHeight) / params.TransitionHeight, 0.01, 1.);
    outline.emplace_back(bottom + (top - bottom) * part, std::max(rest, params.BottomHeight + 0.1));
    bodies.push_back(Turn(Frame(bend, direction), outline, params.SplitWidth));
    return bodies;
}

}  // namespace abutments
