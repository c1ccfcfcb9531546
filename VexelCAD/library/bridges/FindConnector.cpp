/*
 * Searches for the place and size of a connector between two crowns. The room between them is
 * sampled on a grid in a frame half way between their centres, with x across, y up and z along the
 * connector. For each size tried, FindPlace picks a grid place, Settled moves the ends onto the
 * crowns, and MakeConnector builds the body, whose thinnest section is the score. The search stops
 * at the first that reaches the wanted area, and turns to smaller sizes only while none is usable.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/bridges/frame.h"

namespace bridges {

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Step = 0.3, Clear = 0.3;  ///< from the margins to the section's edge
// The grid has 31 places a side, from -4.5 to 4.5 around the middle of the frame.
constexpr int Half = 15, Side = 2 * Half + 1;

/// The room between two crowns, place by place across them.
struct gaps {
    // Row by row from the bottom, the z of the first and the second crown's surface. Empty where
    // the height is out of bounds or a crown is missed.
    std::vector<std::optional<std::array<double, 2>>> surfaces;

    gaps(const frame& f, xPolyData* first, xPolyData* second, double lowest, double highest) : surfaces(Side * Side) {
        const auto a = first->polygon_tree(), b = second->polygon_tree();
        for (int i = 0; i < Side * Side; ++i) {
            // Index 0 is the corner at -4.5, -4.5, and 480, which is 15 * 31 + 15, the middle.
            const double x = (i % Side - Half) * Step, y = (i / Side - Half) * Step;
            if (y < lowest || y > highest) continue;
            const auto here = f.Surface(*a, x, y, -1), there = f.Surface(*b, x, y, 1);
            if (here && there) surfaces[i] = {*here, *there};
        }
    }
    /// Over a section around a place: the mean gap, where it has its middle, and how much of it faces both crowns.
    struct joint {
        double gap = 0, middle = 0, share = 0;
    };
    joint At(int column, int row, double width, double height) const {
        joint found;
        int all = 0, facing = 0;
        // Width and height are half axes. The box is one step larger than needed and the ellipse
        // test trims it: at width 1, `w` is 4, but a place 4 steps aside, at 1.2, drops out.
        const int w = static_cast<int>(width / Step) + 1, h = static_cast<int>(height / Step) + 1;
        for (int dy = -h; dy <= h; ++dy)
            for (int dx = -w; dx <= w; ++dx) {
                if (std::hypot(dx * Step / width, dy * Step / height) > 1) continue;
                // Counted before the grid's edge is looked at, so places off the grid lower the
                // share like those that miss a crown. The centre always counts, so `all` is at
                // least 1.
                ++all;
                const int x = column + dx, y = row + dy;
                if (x < 0 || y < 0 || x >= Side || y >= Side) continue;
                const auto& both = surfaces[y * Side + x];
                if (!both) continue;
                ++facing;
                found.gap += (*both)[1] - (*both)[0];
                found.middle += ((*both)[1] + (*both)[0]) / 2;
            }
        found.share = static_cast<double>(facing) / all;
        if (facing > 0) found.gap /= facing, found.middle /= facing;
        return found;
    }
};

/// Where the section of a connector lies best between both crowns.
std::optional<vec3d> FindPlace(const gaps& room, const Connector& connector) {
    std::optional<vec3d> place;
    double least = 0;
    for (int i = 0; i < Side * Side; ++i) {
        const gaps::joint joint = room.At(i % Side, i / Side, connector.width, connector.height);
        // A tenth of the section without a crown weighs as much as 0.8 of gap. A gap of 1 with a
        // share of 0.9 gives 1.8 and beats a gap of 0.5 with a share of 0.7, which gives 2.9.
        const double badness = joint.gap + 8 * (1 - joint.share);
        if (joint.share < 0.5 || (place && badness >= least)) continue;
        least = badness;
        place = {(i % Side - Half) * Step, (i / Side - Half) * Step, joint.middle};
    }
    return place;
}

/// Where the other jaw comes down between the crowns, a little above that.
double FindCeiling(const frame& f, xPolyData* otherJaw) {
    constexpr double Wide = 2, Thick = 1;
    // Starts at the top of the grid, which is also the answer without another jaw. A lowest point
    // at 2 gives 1.7.
    double ceiling = Half * Step;
    if (otherJaw)
        for (const vec3f& p : otherJaw->Points())
            if (const vec3d at = f.In(p); std::abs(at.z) < Thick && std::abs(at.x) < Wide && at.y > -Half * Step)
                ceiling = std::min(ceiling, at.y - Clear);
    return ceiling;
}

bool Reaches(xPolyData& body, xPolyData* otherJaw, const vec3d& up) {
    constexpr double Deepest = 3, Touch = 0.02;
    if (!otherJaw || !otherJaw->HasPointsPolys()) return false;
    const auto surface = otherJaw->polygon_tree();
    // Looks up from 3 below each point of the body. A surface met within 2.98 means that the point
    // is more than 0.02 beyond it: one 0.5 below is met at 2.5 and counts, one 0.01 below does
    // not.
    return std::ranges::any_of(body.Points(), [&](const vec3f& p) {
        return bool(surface->first_hit({vec3d(p) - up * Deepest, up}, 0, Deepest - Touch));
    });
}

}  // namespace

Result<Connector> FindConnector(xPolyData* first, xPolyData* second, const vec3f& up, std::span<const vec3f> margins,
                                float area, std::span<xPolyData* const> insides, xPolyData* otherJaw) {
    if (!first || !second || !first->HasPointsPolys() || !second->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "A crown is missing.");
    const vec3d from(first->GetPointsCenter()), to(second->GetPointsCenter()), upwards = ml::normalized(vec3d(up));
    Connector connector;
    // The part along `up` is taken out, so the connector runs at a right angle to it even when one
    // crown's centre is higher.
    connector.along = vec3f(ml::normalized(to - from - upwards * dot(to - from, upwards)));
    connector.up = vec3f(upwards);
    const frame f((from + to) / 2, connector.along, connector.up);

    double lowest = -Half * Step;
    for (const vec3f& p : margins)
        if (const vec3d at = f.In(p); std::abs(at.z) < 2.5) lowest = std::max(lowest, at.y + Clear);
    const double highest = FindCeiling(f, otherJaw);
    std::optional<Connector> best;
    // Below 0, so that the first place found is kept even if its connector fails and scores 0. It
    // is returned when nothing better turns up; only a search without any place fails.
    float largest = -1;
    const auto keepLarger = [&](const gaps& room) {
        const auto place = FindPlace(room, connector);
        if (!place) return;
        // All points start at the same place; Settled then moves the two ends apart.
        connector.points.fill(f.Out(*place));
        const Connector settled = Settled(connector, first, second);
        const auto made = MakeConnector(settled, first, second, insides);
        const float section = made && !Reaches(*made->body, otherJaw, upwards) ? made->section : 0;
        if (section > largest) best = settled, largest = section;
    };
    const auto search = [&](double share, double ceiling) {
        // Higher up it may be clear of an inside, and upright or lying it may find room where a round one has none.
        for (const double raised : {0., 0.5, 1.}) {
            const gaps room(f, first, second, lowest + raised, ceiling);
            for (const double slender : {1., 1.3, 1.7, 0.75, 0.5}) {
                constexpr double Rounding = 1.01;
                // Every slenderness keeps the same area, as the root divides the width and
                // multiplies the height. For an area of 9 the radius is 1.70, and at 1.7 the half
                // axes are 1.30 and 2.22. The one percent on top helps the measured section to
                // reach `area`.
                const double radius = std::sqrt(Rounding * share * area / std::numbers::pi);
                connector.width = static_cast<float>(radius / std::sqrt(slender));
                connector.height = static_cast<float>(radius * std::sqrt(slender));
                keepLarger(room);
                if (largest >= area) return;
            }
        }
    };
    // A smaller one is better than one in the other jaw, and than a bridge in pieces.
    constexpr double Least = 1;  // mm2
    // For an area of 3 it tries 3, 2.4, 1.92, 1.54 and 1.23. The full size is tried even when it
    // is below the least.
    for (double share = 1; largest <= 0 && (share == 1 || share * area > Least); share *= 0.8) {
        search(share, highest);
        // The ceiling is only an estimate from nearby points. Without it more places come into
        // question, and Reaches still gives 0 to a body that enters the other jaw.
        if (largest <= 0 && otherJaw) search(share, Half * Step);
    }
    if (!best) return Fail(Failure::Kind::NoResult, "The crowns don't face each other.");
    return *best;
}

Connector Settled(Connector connector, xPolyData* first, xPolyData* second) {
    const frame f(connector);
    for (const int side : {-1, 1}) {
        // Index 0 is the end at the first crown and 2 that at the second; the middle one stays. An
        // end moves only along the connector, and keeps its place where it finds no surface.
        vec3f& end = connector.points[1 + side];
        const vec3d at = f.In(end);
        const auto crown = (side < 0 ? first : second)->polygon_tree();
        if (const auto surface = f.Surface(*crown, at.x, at.y, side)) end = f.Out({at.x, at.y, *surface});
    }
    return connector;
}

}  // namespace bridges
