/*
 * Shapes the notch that shows how a tilted abutment has to be turned, finds its frame again from
 * its mesh, and proposes where it stands. MakeIndex and PlaceOf share OutlineOf, and PlaceOf
 * relies on the order of the prism's points, so both need the same sizes and must change together.
 */
#include "VexelCAD/library/stackedguides/AbutmentIndex.h"

#include <numbers>

using ml::vec3d;
using ml::vec3f;

namespace stacked {

namespace {

/// Begins and ends at the corners of its straight side.
std::vector<vec3d> OutlineOf(const TVadoraPluginAbutmentIndexParams& sizes) {
    constexpr int Steps = 99;
    const double x = sizes.Length / 2, y = sizes.Width / 2;
    if (!sizes.Oval) return {{-x, y, 0}, {x, y, 0}, {x, -y, 0}, {-x, -y, 0}};
    std::vector<vec3d> outline;
    for (int i = 0; i <= Steps; ++i) {
        const double turn = std::numbers::pi * i / Steps;
        // For 3 by 3 this runs from (-1.5, 1.5) by way of about (1.5, 0) to (-1.5, -1.5), so
        // Length lies along y here and not along x.
        outline.push_back({sizes.Width * (std::sin(turn) - 0.5), x * std::cos(turn), 0});
    }
    return outline;
}

}  // namespace

xPolyDataPtr MakeIndex(const TVadoraPluginAbutmentIndexParams& sizes, const ml::frame& place) {
    std::vector<vec3f> outline;
    for (const vec3d& p : OutlineOf(sizes)) outline.push_back(place.Out(p));
    return MakePrism(outline, place, -sizes.Height / 2, sizes.Height / 2);
}

ml::frame PlaceOf(const xPolyData& index, const TVadoraPluginAbutmentIndexParams& sizes) {
    const auto outline = OutlineOf(sizes);
    const auto points = const_cast<xPolyData&>(index).Points();
    const vec3d first(points[0]);
    // The straight side from the last to the first outline point gives y, and the point one
    // outline further on, above the first, gives z. In a 3 mm box the first is at (-1.5, 1.5,
    // -1.5) from the middle.
    const vec3d y = normalized(first - vec3d(points[outline.size() - 1])),
                z = normalized(vec3d(points[outline.size()]) - first), x = cross(y, z);
    const vec3d corner = outline.front() - vec3d(0, 0, sizes.Height / 2);
    return {first - x * corner.x - y * corner.y - z * corner.z, x, y, z};
}

std::optional<ml::frame> ProposeIndex(const vec3d& platform, const vec3d& abutment, const vec3d& implant,
                                      const TVadoraPluginAbutmentIndexParams& sizes, const GuideLevels& levels) {
    constexpr double Radius = 4, Straight = 0.01, Above = 0.05;  // of the way, and the sine of a tilt that counts
    const vec3d& up = levels.Reduction.z;
    const vec3d turn = cross(abutment, implant);
    if (length(turn) < Straight) return {};
    vec3d side = cross(normalized(turn), abutment);
    side = normalized(side - up * dot(side, up));
    const vec3d out = normalized(cross(side, up));
    const double height = levels.Carrier - dot(platform - levels.Reduction.origin, up);
    const vec3d middle = platform + abutment * (height / dot(abutment, up));
    // For a box 3 wide this is 3.71, where the corners of its near side touch the circle around
    // the way; at a length of 3 its middle is then 5.21 out.
    const double edge = std::sqrt(std::max(0., Radius * Radius - sizes.Width * sizes.Width / 4));
    const double half = (sizes.Oval ? sizes.Width : sizes.Length) / 2;
    return ml::frame{middle + out * (edge + half) - up * (sizes.Height / 2 - Above), out, cross(up, out), up};
}

}  // namespace stacked
