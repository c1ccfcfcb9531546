/*
 * Finds where guides stop at the back and cuts them off there. ProposeEnds draws a line through
 * the implants and beyond the outermost ones, EndOf makes a frame of either end, and CutEnds takes
 * away what lies behind those frames. A line of fewer than two points means no ends: CutEnds then
 * hands the guide back uncut.
 */
#include "VexelCAD/library/stackedguides/GuideEnds.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/models/OrientedBox.h"

using ml::vec3d;

namespace stacked {

namespace {

vec3d Flat(const vec3d& way, const ml::frame& level) {
    return way - level.z * dot(way, level.z);
}

}  // namespace

MiddleLine ProposeEnds(const std::vector<std::pair<vec3d, vec3d>>& implants, const std::vector<vec3d>& pins,
                       const GuideLevels& levels) {
    constexpr double Beyond = 10, Around = 6;  // the last implant, and a pin
    const ml::frame& level = levels.Reduction;
    MiddleLine line;
    for (const auto& [place, way] : implants) {
        // Slides along the implant's own way: 2 mm below the carrier, with a share of 0.8 along z,
        // makes 2.5 mm.
        const double height = levels.Carrier - dot(place - level.origin, level.z);
        line.push_back(place + way * (height / dot(way, level.z)));
    }
    if (line.size() < 2) return {};
    const vec3d first = line.front(), last = line.back();
    // The way is flat, so the ends stay at the carrier's height. Pins nearer to the other end
    // don't count; one 7 mm ahead moves this end out to 13 mm, one 3 mm ahead leaves it at 10.
    const auto lead = [&](const vec3d& end, const vec3d& before, const vec3d& other) {
        const vec3d way = normalized(Flat(end - before, level));
        double far = Beyond;
        for (const vec3d& pin : pins)
            if (distance(pin, end) < distance(pin, other)) far = std::max(far, dot(pin - end, way) + Around);
        return end + way * far;
    };
    const vec3d begin = lead(first, line[1], last), end = lead(last, line[line.size() - 2], first);
    line.insert(line.begin(), begin);
    line.push_back(end);
    return line;
}

ml::frame EndOf(const MiddleLine& line, bool last, const GuideLevels& levels) {
    const vec3d &end = last ? line.back() : line.front(), &before = last ? line[line.size() - 2] : line[1];
    const vec3d way = normalized(Flat(end - before, levels.Reduction));
    return {end, cross(levels.Reduction.z, way), levels.Reduction.z, way};
}

Result<xPolyDataPtr> CutEnds(xPolyDataPtr guide, const std::string& name, const MiddleLine& line,
                             const GuideLevels& levels, Job& job, double high) {
    constexpr double Aside = 30, Far = 100;
    if (line.size() < 2) return guide;
    // Between the ends it only goes as far as the other half of the arch.
    const double inside = std::min(Aside, distance(line.front(), line.back()) / 2);
    SolidChain chain(std::move(guide), 2, job);
    for (const bool last : {false, true}) {
        const ml::frame end = EndOf(line, last, levels);
        const vec3d other = last ? line.front() : line.back();
        // x comes from a cross product and may lead either way, so this tells on which side the
        // box has to be the shorter one.
        const bool isInward = dot(other - end.origin, end.x) > 0;  // where x leads
        const vec3d zero(dot(end.origin, end.x), dot(end.origin, end.y), dot(end.origin, end.z));
        // Counted from the end, not from the reduction: with the end at 3 mm, a `high` of 100
        // leaves 97.
        const double top = high - dot(end.origin - levels.Reduction.origin, end.y);
        const Box behind{zero + vec3d(isInward ? -Aside : -inside, -Far, 0),
                         zero + vec3d(isInward ? inside : Aside, top, Far)};
        chain.Subtract(name, MakeBoxes({behind}, {end.x, end.y, end.z}).get());
    }
    return chain.KeepLargest(name).Take();
}

}  // namespace stacked
