/*
 * Describes closed lines by a radius and a height in each direction around an axis, and stacks
 * such levels into closed bodies. Outline::Around looks along a frame's z and measures 180
 * directions with Farthest; it also keeps the flattened line, from which Offset later makes wider
 * or narrower outlines. MakeBody takes levels from any source, and MakeRoundBody feeds it with
 * levels of constant radius and height.
 */
#include "VexelCAD/library/dies/Outline.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <polyclipping/clipper.hpp>

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr int Columns = 180;

double AngleOf(int column) {
    return 2 * M_PI * column / Columns;
}

/// Where the ray from the axis leaves the polygon for good: its radius and height. A radius of 0: it never does.
std::pair<double, double> Farthest(std::span<const vec3d> polygon, double angle) {
    const double x = std::cos(angle), y = std::sin(angle);
    std::pair<double, double> farthest{};
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const vec3d &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const double sideA = x * a.y - y * a.x, sideB = x * b.y - y * b.x;
        // An edge counts only when its ends lie on different sides of the ray's line, which also
        // keeps the divisor below from being 0. Sides of -1 and 3 put the crossing at a quarter of
        // the edge. Crossings behind the axis get a negative radius and lose against the initial
        // 0.
        if ((sideA < 0) == (sideB < 0)) continue;
        const vec3d p = a + (b - a) * (sideA / (sideA - sideB));
        if (const double radius = p.x * x + p.y * y; radius > farthest.first) farthest = {radius, p.z};
    }
    return farthest;
}

/// None when a ray misses it.
std::optional<Level> Look(std::span<const vec3d> polygon) {
    Level seen;
    for (int column = 0; column < Columns; ++column) {
        const auto [radius, height] = Farthest(polygon, AngleOf(column));
        if (radius <= 0) return {};
        seen.radii.push_back(radius);
        seen.heights.push_back(height);
    }
    return seen;
}

/// The largest polygon that is left so far outside of another one, or inside when negative.
std::vector<vec3d> Grown(std::span<const vec3d> polygon, double distance) {
    constexpr double Scale = 1e5, Arc = 1e-4;
    ClipperLib::Path path;
    for (const vec3d& p : polygon) path.emplace_back(std::llround(p.x * Scale), std::llround(p.y * Scale));
    // A line may run either way round, but ClipperLib takes a positively oriented path as an outer
    // edge.
    if (!ClipperLib::Orientation(path)) std::ranges::reverse(path);
    ClipperLib::ClipperOffset offset(2, Arc * Scale);
    offset.AddPath(path, ClipperLib::jtRound, ClipperLib::etClosedPolygon);
    ClipperLib::Paths found;
    offset.Execute(found, distance * Scale);
    std::vector<vec3d> grown;
    const auto largest = std::ranges::max_element(found, {}, [](const auto& one) { return ClipperLib::Area(one); });
    if (largest != found.end())
        for (const auto& p : *largest)
            grown.emplace_back(static_cast<double>(p.X) / Scale, static_cast<double>(p.Y) / Scale, 0);
    return grown;
}

}  // namespace

std::optional<Outline> Outline::Around(std::span<const vec3f> line, const abutments::Frame& frame) {
    constexpr double Hook = 0.25;
    Outline made;
    for (const vec3f& p : line) made.m_line.push_back(frame.In(p));
    const auto whole = Look(made.m_line);
    if (!whole) return {};
    // The heights have to be taken before the line is replaced, because Grown sets z to 0.
    made.m_heights = whole->heights;
    // Where a line turns back on its way, a narrow spur would stand out of the body.
    made.m_line = Grown(Grown(made.m_line, -Hook), Hook);
    // Shrinking by 0.25 and growing back loses what is narrower than 0.5. That may leave nothing
    // around the axis, so the line is measured again.
    auto seen = Look(made.m_line);
    if (!seen) return {};
    made.m_radii = std::move(seen->radii);
    return made;
}

std::vector<double> Outline::Offset(double distance) const {
    if (distance == 0) return m_radii;
    // The radii are also empty when the new line no longer goes round the axis.
    auto seen = Look(Grown(m_line, distance));
    return seen ? std::move(seen->radii) : std::vector<double>();
}

// Needs an Outline that Around has made, as there is no smallest of no radii.
double Outline::Narrowest() const {
    return *std::ranges::min_element(m_radii);
}

// Needs at least one level, and as many heights as radii in each. The closing points lie at the
// mean height of their level: if half of its heights are 1 and half are 3, it closes at 2.
xPolyDataPtr MakeBody(const abutments::Frame& frame, std::span<const Level> levels) {
    abutments::Rings rings;
    for (const auto& [radii, heights] : levels) {
        auto& ring = rings.emplace_back();
        for (std::size_t i = 0; i < radii.size(); ++i) {
            const double angle = 2 * M_PI * static_cast<double>(i) / static_cast<double>(radii.size());
            ring.push_back(frame.Out({radii[i] * std::cos(angle), radii[i] * std::sin(angle), heights[i]}));
        }
    }
    const auto middle = [&](const Level& level) {
        return frame.Out({0, 0,
                          std::accumulate(level.heights.begin(), level.heights.end(), 0.) /
                              static_cast<double>(level.heights.size())});
    };
    const vec3f below = middle(levels.front()), above = middle(levels.back());
    return abutments::MakeSurface(rings, &below, &above);
}

xPolyDataPtr MakeRoundBody(const abutments::Frame& frame, std::span<const std::array<double, 2>> profile) {
    std::vector<Level> levels;
    for (const auto& [radius, height] : profile)
        levels.push_back({std::vector<double>(Columns, radius), std::vector<double>(Columns, height)});
    return MakeBody(frame, levels);
}
