/*
 * Triangulates points and segments in the plane by preparing them for the triangulator and
 * translating its answers back. A run checks the input, sorts the points so that neighbours in the
 * list are near each other, inserts points and then segments, and collects the wanted triangles.
 * Inside, points go by their sorted place; the caller sees the given numbers. The engine keeps its
 * buffers and the last triangulation, from which segment_on and neighbour answer later.
 */
#include "VexelCAD/library/plane/triangulate.h"

#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>

#include "VexelCAD/library/exact/predicates.h"
#include "VexelCAD/library/plane/in_circle.h"
#include "VexelCAD/library/plane/triangulator.h"

namespace ml::plane {
namespace {

/// Ordinary points. The quick answers are worked out in place; only doubtful ones need a call.
struct plain_points {
    static constexpr bool delaunay = true;
    std::vector<point> points;

    // Positive if i, j, k turn left: (0,0), (1,0), (0,1) give 0 - (-1) = 1. The doubt grows with
    // the two products, since their rounding errors remain when the products themselves cancel.
    int orient(int i, int j, int k) const {
        const double *a = points[i].data(), *b = points[j].data(), *c = points[k].data();
        const double left = (a[0] - c[0]) * (b[1] - c[1]), right = (a[1] - c[1]) * (b[0] - c[0]);
        const double det = left - right, doubt = 3.4e-16 * (std::abs(left) + std::abs(right));
        if (det > doubt) return 1;
        if (det < -doubt) return -1;
        return exact::Orient2D(a, b, c);
    }
    // Positive if l lies inside the circle of i, j, k and these turn left. As in orient, a result
    // smaller than its possible rounding error is worked out again with more digits.
    int in_circle(int i, int j, int k, int l) const {
        const double *a = points[i].data(), *b = points[j].data(), *c = points[k].data(), *d = points[l].data();
        const double ax = a[0] - d[0], ay = a[1] - d[1], bx = b[0] - d[0], by = b[1] - d[1], cx = c[0] - d[0],
                     cy = c[1] - d[1];
        const double bc1 = bx * cy, bc2 = cx * by, ca1 = cx * ay, ca2 = ax * cy, ab1 = ax * by, ab2 = bx * ay;
        const double al = ax * ax + ay * ay, bl = bx * bx + by * by, cl = cx * cx + cy * cy;
        const double det = al * (bc1 - bc2) + bl * (ca1 - ca2) + cl * (ab1 - ab2);
        const double doubt = 1.2e-15 * (al * (std::abs(bc1) + std::abs(bc2)) + bl * (std::abs(ca1) + std::abs(ca2)) +
                                        cl * (std::abs(ab1) + std::abs(ab2)));
        if (det > doubt) return 1;
        if (det < -doubt) return -1;
        return careful_in_circle(a, b, c, d);
    }
    // Orders by x, then by y; 0 means the same place.
    int compare(int i, int j) const {
        const point &a = points[i], &b = points[j];
        if (a[0] != b[0]) return a[0] < b[0] ? -1 : 1;
        return a[1] == b[1] ? 0 : a[1] < b[1] ? -1 : 1;
    }
    // Appends the point where i-j meets the line through k and l, and returns its number. For
    // (0,0)-(2,2) and (0,2)-(2,0) t is -4 / -8 = 0.5, which gives (1,1).
    int cross(int i, int j, int k, int l) {
        const point a = points[i], b = points[j], c = points[k], d = points[l];
        const double ux = b[0] - a[0], uy = b[1] - a[1], vx = d[0] - c[0], vy = d[1] - c[1];
        const double t = ((c[0] - a[0]) * vy - (c[1] - a[1]) * vx) / (ux * vy - uy * vx);
        // Rounding must not carry the point beyond the ends of i-j. For parallel lines the
        // division gives no finite number, and the middle is taken.
        const double s = std::isfinite(t) ? std::clamp(t, 0., 1.) : 0.5;
        points.push_back({a[0] + ux * s, a[1] + uy * s});
        return static_cast<int>(points.size()) - 1;
    }
    // Takes back the newest point, so the numbers of the others stay valid.
    void drop() { points.pop_back(); }
};

/// For a curve that fills the square: what four bits of x and y add to the place along it, and how the square below
/// lies. Entries are place << 2 | next state; a state tells whether the axes are inverted (2) and swapped (1).
constexpr auto CurveSteps = [] {
    std::array<std::array<std::uint16_t, 256>, 4> steps{};
    for (unsigned state = 0; state < 4; ++state)
        for (unsigned xy = 0; xy < 256; ++xy) {
            unsigned inverted = state >> 1, swapped = state & 1, code = 0;
            for (int bit = 3; bit >= 0; --bit) {
                unsigned x = (xy >> (bit + 4) & 1) ^ inverted, y = (xy >> bit & 1) ^ inverted;
                if (swapped) std::swap(x, y);
                // Numbers the quarters 0 to 3 in the order (0,0), (0,1), (1,1), (1,0), so that
                // successive ones share a side.
                code = code << 2 | ((3 * x) ^ y);
                // In the two lower quarters the curve lies with its axes swapped, and in the right
                // one inverted too; this lets it leave one quarter next to where it enters the
                // following one. Both axes are inverted together, so it doesn't matter whether
                // that comes before or after the swap.
                if (y == 0) {
                    inverted ^= x;
                    swapped ^= 1;
                }
            }
            steps[state][xy] = static_cast<std::uint16_t>(code << 2 | inverted << 1 | swapped);
        }
    return steps;
}();

/// The place along that curve, 16 bits a coordinate.
std::uint32_t place_on_curve(std::uint32_t x, std::uint32_t y) {
    std::uint32_t code = 0, state = 0;
    for (int shift = 12; shift >= 0; shift -= 4) {
        const std::uint32_t step = CurveSteps[state][(x >> shift & 15) << 4 | (y >> shift & 15)];
        code = code << 8 | step >> 2;
        state = step & 3;
    }
    return code;
}

/// Sorts by the upper half of each value, a byte at a time.
void radix_sort(std::vector<std::uint64_t>& values, std::vector<std::uint64_t>& other) {
    other.resize(values.size());
    for (int shift = 32; shift < 64; shift += 11) {
        std::array<unsigned, 2048> starts{};
        for (const std::uint64_t v : values) ++starts[v >> shift & 2047];
        unsigned sum = 0;
        // Turns counts into first positions: 2, 0, 3 become 0, 2, 2.
        for (unsigned& s : starts) sum += std::exchange(s, sum);
        for (const std::uint64_t v : values) other[starts[v >> shift & 2047]++] = v;
        values.swap(other);
    }
}

}  // namespace

struct triangulation::engine {
    triangulator<plain_points> core;
    std::vector<std::uint64_t> order, scratch;
    std::vector<int> ids, places;  // from the sorted points to the given ones, and back; empty when few
    std::vector<int> cells, kept;  // of each kept triangle; and back, or -1
    std::vector<segment> loop;

    void sort(std::span<const point> points);
    int place(int id) const { return places.empty() ? id : places[id]; }
    // Added points stand behind the given ones in both numberings, so their numbers need no
    // translation.
    int id(int place) const { return place < static_cast<int>(ids.size()) ? ids[place] : place; }
};

void triangulation::engine::sort(std::span<const point> points) {
    std::vector<point>& sorted = core.geometry.points;
    ids.clear();
    places.clear();
    // Shorter lists stay in the given order. Then ids and places are empty, and id and place
    // return their argument.
    constexpr std::size_t Few = 100;
    if (points.size() < Few) {
        sorted.assign(points.begin(), points.end());
        return;
    }
    point low = points[0], high = points[0];
    for (const point& p : points)
        for (int i = 0; i < 2; ++i) {
            low[i] = std::min(low[i], p[i]);
            high[i] = std::max(high[i], p[i]);
        }
    // Both axes share one scale, so the longer extent reaches 65535 and a cell number fits into 16
    // bits. With extents of 10 and 5 the second axis ends at 32767.
    const double scale = 65535 / std::max({high[0] - low[0], high[1] - low[1], std::numeric_limits<double>::min()});
    const int count = static_cast<int>(points.size());
    order.resize(count);
    for (int i = 0; i < count; ++i) {
        const auto cell = [&](int axis) { return static_cast<std::uint32_t>((points[i][axis] - low[axis]) * scale); };
        // In rounds, each with eight times as many points: the first ones, strewn, keep triangles from growing long.
        const std::uint32_t dice = static_cast<std::uint32_t>(i) * 2654435769u | 0x7FF;
        // Three leading zero bits more mean one round earlier. The low bits set in dice limit the
        // zeros to 21, so the round is between 0 and 7. About seven eighths of the points have
        // fewer than three zeros and come in round 7.
        const std::uint32_t round = 7 - static_cast<std::uint32_t>(std::countl_zero(dice) / 3);
        // The key has the round in its top 3 bits and 29 bits of the place on the curve below
        // them; the lower half carries the number of the point through the sort.
        order[i] = static_cast<std::uint64_t>(round << 29 | place_on_curve(cell(0), cell(1)) >> 3) << 32 |
                   static_cast<std::uint32_t>(i);
    }
    radix_sort(order, scratch);
    ids.resize(count);
    places.resize(count);
    sorted.resize(count);
    for (int i = 0; i < count; ++i) {
        ids[i] = static_cast<int>(order[i] & 0xFFFFFFFF);
        places[ids[i]] = i;
        sorted[i] = points[ids[i]];
    }
}

// The engine is a complete type only in this file, so whatever creates or deletes it must be
// defined here. An object that was moved from has no engine and can't run until it is assigned a
// new one.
triangulation::triangulation() : m_engine(std::make_unique<engine>()) {}
triangulation::~triangulation() = default;
triangulation::triangulation(triangulation&&) noexcept = default;
triangulation& triangulation::operator=(triangulation&&) noexcept = default;

outcome triangulation::run(std::span<const point> points, std::span<const segment> segments, const options& how) {
    engine& e = *m_engine;
    auto& core = e.core;
    // Results are cleared before the first return, so a run that fails leaves no triangles of an
    // earlier one.
    m_triangles.clear();
    m_added.clear();
    m_addedBy.clear();
    m_same.clear();
    m_crossing = {-1, -1};
    const int count = static_cast<int>(points.size());
    // Must come before sorting, which turns coordinates into whole cell numbers; the segments are
    // checked before their ends are used as indices.
    for (const point& p : points)
        if (!std::isfinite(p[0]) || !std::isfinite(p[1])) return outcome::bad_input;
    for (const auto& [a, b] : segments)
        if (a < 0 || b < 0 || a >= count || b >= count) return outcome::bad_input;
    if (count < 3) return outcome::flat;

    e.sort(points);
    if (!core.insert_points(count)) return outcome::flat;
    for (int i = 0; i < static_cast<int>(segments.size()); ++i) {
        // The number i stays with the sides that the segment comes to lie on, and segment_on
        // reports it.
        const auto crossing =
            core.insert_segment(e.place(segments[i][0]), e.place(segments[i][1]), i, how.split_crossings);
        if (crossing.first >= 0) {
            m_crossing = {crossing.first, crossing.second};
            return outcome::crossed;
        }
    }
    if (how.what != keep::all) core.find_windings();

    m_added.assign(core.geometry.points.begin() + count, core.geometry.points.end());
    m_addedBy.assign(core.added_by().begin(), core.added_by().end());
    m_same.resize(count);
    // Points at the same place share one corner; this notes for each given point which one is
    // used, in the caller's numbers.
    for (int i = 0; i < count; ++i) m_same[i] = e.id(core.used_for(e.place(i)));
    e.cells.clear();
    // Cells that are dropped below keep -1, and that is what neighbour returns across the border
    // of the kept triangles.
    e.kept.assign(core.cell_count(), -1);
    m_triangles.reserve(core.cell_count());
    core.for_each([&](int cell, const std::array<int, 3>& corners) {
        // An area inside two loops of the same direction has winding 2: inside drops it, wound
        // keeps it. The lowest bit is right for negative windings too.
        if (how.what == keep::inside && (core.winding(cell) & 1) == 0) return;
        if (how.what == keep::wound && core.winding(cell) == 0) return;
        e.kept[cell] = static_cast<int>(m_triangles.size());
        e.cells.push_back(cell);
        m_triangles.push_back({e.id(corners[0]), e.id(corners[1]), e.id(corners[2])});
    });
    return outcome::ok;
}

// Joins each point to the next and the last to the first. The direction of the outline doesn't
// matter for which triangles are kept, as a reversed loop only changes the sign of the windings.
outcome triangulation::run_polygon(std::span<const point> outline, const options& how) {
    const int count = static_cast<int>(outline.size());
    m_engine->loop.resize(count);
    for (int i = 0; i < count; ++i) m_engine->loop[i] = {i, i + 1 == count ? 0 : i + 1};
    return run(outline, m_engine->loop, how);
}

// Triangles are numbered as in triangles() of the last successful run; the number isn't checked.
int triangulation::segment_on(int triangle, int side) const {
    return m_engine->core.segment_on(m_engine->cells[triangle], side);
}

// Goes from the kept triangle to its cell, across the side, and back to the number of a kept
// triangle.
int triangulation::neighbour(int triangle, int side) const {
    return m_engine->kept[m_engine->core.neighbour(m_engine->cells[triangle], side)];
}

}  // namespace ml::plane
