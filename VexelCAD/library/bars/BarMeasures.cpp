/*
 * Derives a bar's measures from its mesh, its middle line and the implants' margins and axes.
 * Measure walks the line and cuts the mesh across it at even steps for height and width, then
 * compares the implants in pairs for angle and span, and last looks beyond the first and last
 * margin for the overhang. The values gather in Extents, which keep just the least and the most.
 */
#include "VexelCAD/library/bars/BarMeasures.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>

using ml::vec3f;

namespace bars {

namespace {

constexpr float Aside = 8;  ///< farther from its middle line lies the other side of a bar that bends back

// Starts inside out, so the first value sets both limits and one without values is known by most <
// least.
struct Extent : Range {
    Extent() : Range{std::numeric_limits<float>::max(), std::numeric_limits<float>::lowest()} {}
    void Add(float value) { least = std::min(least, value), most = std::max(most, value); }
    bool IsEmpty() const { return most < least; }
};

struct Surface {
    explicit Surface(xPolyData* mesh) : points(mesh->Points()), triangles(mesh->Triangles()) {}
    decltype(std::declval<xPolyData>().Points()) points;
    decltype(std::declval<xPolyData>().Triangles()) triangles;
};

vec3f Flat(const vec3f& v, const vec3f& up) {
    return v - up * dot(v, up);
}

/// Of the cross-section at a place of the line.
std::pair<Extent, Extent> MeasureSection(const Surface& bar, const vec3f& place, const vec3f& way, const vec3f& up) {
    const vec3f across = cross(way, up);
    Extent height, width;
    for (const auto& ids : bar.triangles)
        for (int k = 0; k < 3; ++k) {
            const vec3f a = bar.points[ids[k]] - place, b = bar.points[ids[(k + 1) % 3]] - place;
            const float before = dot(a, way), behind = dot(b, way);
            // An end exactly on the plane counts as in front, so an edge lying in the plane is
            // skipped and the division below doesn't meet zero. With before = -1 and behind = 3
            // the cut lies at 0.25 of the edge.
            if ((before < 0) == (behind < 0)) continue;
            const vec3f p = a + (b - a) * (before / (before - behind));
            if (std::abs(dot(p, across)) > Aside) continue;
            height.Add(dot(p, up));
            width.Add(dot(p, across));
        }
    return {height, width};
}

/// How far the bar reaches beyond the margin. `way`: outwards, level.
float MeasureEnd(const Surface& bar, const std::vector<vec3f>& margin, const vec3f& way, const vec3f& up) {
    const vec3f across = cross(way, up);
    Extent seat, body;
    for (const vec3f& p : margin) seat.Add(dot(p, way));
    for (const vec3f& p : bar.points)
        if (std::abs(dot(p - margin.front(), across)) < Aside) body.Add(dot(p, way));
    // Both are projections on the same direction, so only their difference has a meaning. A bar
    // that stops short of the margin's far side gives 0.
    return std::max(0.f, body.most - seat.most);
}

float MeasureSpan(const std::vector<vec3f>& from, const std::vector<vec3f>& to, const vec3f& up) {
    Extent gap;
    for (const vec3f& a : from)
        for (const vec3f& b : to) gap.Add(length(Flat(b - a, up)));
    return gap.least;
}

}  // namespace

std::optional<Measures> Measure(xPolyData* mesh, const std::vector<vec3f>& line,
                                const std::vector<Connection>& connections, const vec3f& up) {
    constexpr float Step = 0.5f, Ends = 1;
    const Surface bar(mesh);
    float whole = 0, passed = 0, next = Ends;
    for (std::size_t i = 1; i < line.size(); ++i) whole += distance(line[i - 1], line[i]);
    Extent height, width, span, angulation, cantilever;
    for (std::size_t i = 1; i < line.size(); ++i) {
        const vec3f way = line[i] - line[i - 1], level = normalized(Flat(way, up));
        const float piece = length(way);
        for (; next < std::min(passed + piece, whole - Ends); next += Step) {
            const auto [high, wide] = MeasureSection(bar, line[i - 1] + way * ((next - passed) / piece), level, up);
            if (high.IsEmpty()) continue;
            height.Add(high.most - high.least);
            width.Add(wide.most - wide.least);
        }
        passed += piece;
    }
    if (height.IsEmpty()) return {};
    for (std::size_t i = 0; i < connections.size(); ++i)
        for (std::size_t j = i + 1; j < connections.size(); ++j) {
            // Rounding can push the cosine of two parallel axes just above 1, where acos gives no
            // number.
            const float cosine = std::clamp(dot(connections[i].axis, connections[j].axis), -1.f, 1.f);
            angulation.Add(std::acos(cosine) * 180 / std::numbers::pi_v<float>);
            if (j == i + 1) span.Add(MeasureSpan(connections[i].margin, connections[j].margin, up));
        }
    const auto end = [&](const Connection& last, const vec3f& way) {
        cantilever.Add(MeasureEnd(bar, last.margin, normalized(Flat(way, up)), up));
    };
    // A section was found, so the line has two points at least and line[1] exists.
    end(connections.front(), line.front() - line[1]);
    end(connections.back(), line.back() - line[line.size() - 2]);
    return Measures{angulation, span, cantilever, height, width};
}

}  // namespace bars
