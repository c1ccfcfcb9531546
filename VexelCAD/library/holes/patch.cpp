/*
 * Edits a triangle mesh in place through numbered sides and their twins. The constructor pairs the
 * sides that share an edge. After that refine sets points into large triangles and leaves the
 * sides around them on m_stack, and relax_stack takes them off and turns an edge where
 * better_turned agrees. A side with the twin -1 is not turned, so the rim keeps its edges. refine
 * reads a scale for each point, so set_scale has to come first.
 */
#include "VexelCAD/library/holes/patch.h"

#include <algorithm>
#include <cmath>

namespace ml::holes {

patch::patch(std::span<const vec3d> points, std::span<const triangle> triangles, int rim)
    : m_points(points.begin(), points.end()), m_rim(rim) {
    std::vector<std::array<int, 3>> sides;  // smaller point, larger point, side
    m_cells.reserve(triangles.size());
    for (const triangle& t : triangles) {
        const int e = 4 * static_cast<int>(m_cells.size());
        m_cells.push_back({{t[0], t[1], t[2], 0}, {-1, -1, -1, 0}});
        for (int k = 0; k < 3; ++k) {
            const auto [low, high] = std::minmax(t[k], t[(k + 1) % 3]);
            sides.push_back({low, high, e + k});
        }
    }
    std::ranges::sort(sides);
    // Sorting has put the two sides of a shared edge next to each other; a side without a partner
    // keeps the twin -1.
    for (std::size_t i = 1; i < sides.size(); ++i)
        if (sides[i][0] == sides[i - 1][0] && sides[i][1] == sides[i - 1][1]) link(sides[i][2], sides[i - 1][2]);
}

/// Whether the point where side e starts has an edge to p.
bool patch::joined(int e, int p) const {
    int at = e;
    do {
        if (from(next(at)) == p || from(before(at)) == p) return true;
        // The side before runs into the start point, so its twin leaves that point, one triangle
        // further round.
        at = twin(before(at));
    } while (at >= 0 && at != e);
    if (at == e) return false;
    // The first walk ended at the rim, so the triangles on the other side of e are still to be
    // seen, going the other way round.
    for (at = twin(e); at >= 0; at = twin(at)) {
        at = next(at);
        if (from(next(at)) == p) return true;
    }
    return false;
}

/// Whether the triangle between a side of the rim and `tip` lies on the surface outside. Never for other sides.
bool patch::folded(int side, int tip) const {
    if (twin(side) >= 0 || beyond.empty()) return false;
    const vec3d &a = m_points[from(side)], &b = m_points[from(next(side))], &out = beyond[from(side)];
    const vec3d own = cross(b - a, m_points[tip] - a), other = cross(a - b, out - b);
    // The outer triangle passes the side backwards, so on a smooth surface both normals agree;
    // below -0.7 they are more than about 134 degrees apart. Multiplying by the lengths avoids a
    // division by zero for triangles without area.
    return dot(own, other) < -0.7 * std::sqrt(length2(own) * length2(other));
}

bool patch::better_turned(int e) const {
    const int o = twin(e);
    if (o < 0) return false;
    const int a = from(e), b = from(next(e)), c = from(before(e)), d = from(before(o));
    const vec3d &A = m_points[a], &B = m_points[b], &C = m_points[c], &D = m_points[d];
    // Corners c and d together above 180 degrees: each lies in the other triangle's circle.
    const vec3d ca = A - C, cb = B - C, da = A - D, db = B - D;
    const vec3d nc = cross(ca, cb), nd = cross(db, da);
    const double sc = length(nc), sd = length(nd);
    const int sides[4] = {before(e), next(e), next(o), before(o)};
    const int folds = folded(sides[0], b) + folded(sides[1], a) + folded(sides[2], b) + folded(sides[3], a);
    const int turnedFolds = folded(sides[0], d) + folded(sides[1], d) + folded(sides[2], c) + folded(sides[3], c);
    if (turnedFolds > folds) return false;
    const vec3d n1 = cross(D - C, B - C), n2 = cross(A - C, D - C);
    if (turnedFolds == folds) {
        // The left side is the sine of c + d times four lengths. In a square both dots are 0 and
        // the edge stays; with two corners of 120 degrees it is negative and the edge may turn.
        // The margin keeps points on one circle from turning back and forth.
        if (dot(ca, cb) * sd + dot(da, db) * sc >= -1e-9 * (length2(ca) + length2(db)) * (sc + sd)) return false;
        // The new triangles may not fold over: both have to face as the old ones do together.
        const vec3d up = nc + nd;
        if (dot(n1, up) <= 0 || dot(n2, up) <= 0) return false;
    } else if (dot(n1, n2) <= 0) {
        // A turn that lowers the number of folds need not pass the circle test, but its two
        // triangles may not face apart.
        return false;
    }
    if (c < m_rim && d < m_rim && !joinable(c, d)) return false;
    // If c and d had an edge already, a second one would leave that pair of points with more than
    // two triangles.
    return !joined(before(e), d);
}

/// Replaces the edge of side e by the other diagonal of its two triangles.
void patch::turn(int e) {
    const int o = twin(e), t = e >> 2, s = o >> 2;
    const int a = from(e), b = from(next(e)), c = from(before(e)), d = from(before(o));
    // The outer twins have to be read before the cells are overwritten. c-a-d takes the place of t
    // and d-b-c that of s, so side numbers stay in range.
    const int ca = twin(before(e)), bc = twin(next(e)), ad = twin(next(o)), db = twin(before(o));
    m_cells[t] = {{c, a, d, 0}, {-1, -1, -1, 0}};
    m_cells[s] = {{d, b, c, 0}, {-1, -1, -1, 0}};
    link(4 * t, ca);
    link(4 * t + 1, ad);
    link(4 * s, db);
    link(4 * s + 1, bc);
    link(4 * t + 2, 4 * s + 2);
}

void patch::relax_stack(Job& job) {
    long patience = 60L * triangle_count() + 1000;  // on a bent surface edges could turn for ever
    while (!m_stack.empty() && --patience > 0) {
        if (patience % 4096 == 0 && job.IsCancelled()) break;
        // An earlier turn may have given this number to another side; better_turned judges the one
        // that is there now.
        const int e = m_stack.back();
        m_stack.pop_back();
        if (!better_turned(e)) continue;
        const int t = e >> 2, s = twin(e) >> 2;
        turn(e);
        for (const int side : {4 * t, 4 * t + 1, 4 * s, 4 * s + 1}) m_stack.push_back(side);
    }
    m_stack.clear();
}

void patch::relax(Job& job) {
    // A twin above 4 * t belongs to a later triangle, so each inner edge goes in once and rim
    // sides stay out.
    for (int t = 0; t < triangle_count(); ++t)
        for (int k = 0; k < 3; ++k)
            if (m_cells[t].twin[k] > 4 * t) m_stack.push_back(4 * t + k);
    relax_stack(job);
}

bool patch::refine(double size, int most, Job& job) {
    constexpr int Passes = 40;
    for (int pass = 0; pass < Passes; ++pass) {
        if (job.IsCancelled()) return false;
        // Triangles added in this pass wait for the next one, after edges have turned.
        const int count = triangle_count();
        for (int t = 0; t < count && triangle_count() < most; ++t) {
            const auto [a, b, c] = corners(t);
            const vec3d middle = (m_points[a] + m_points[b] + m_points[c]) / 3.;
            const double mean = (m_scale[a] + m_scale[b] + m_scale[c]) / 3;
            double far = 0;
            bool divide = false;
            for (const int p : {a, b, c}) {
                const double d = distance(m_points[p], middle) / size;
                far += d / 3;
                divide |= d > mean && d > m_scale[p];
            }
            if (!divide || mean > far) continue;
            const int p = static_cast<int>(m_points.size()), s = triangle_count();
            m_points.push_back(middle);
            constexpr double Growth = 0.25;
            // With a mean of 1 and corners 2 away on average the new point gets 1 + 0.25 * 2 =
            // 1.5, if m_largest allows; it does not fall below the mean.
            m_scale.push_back(std::max(mean, std::min(m_largest, mean + Growth * far * size)));
            const int ab = m_cells[t].twin[0], bc = m_cells[t].twin[1], ca = m_cells[t].twin[2];
            m_cells[t] = {{a, b, p, 0}, {-1, -1, -1, 0}};
            m_cells.push_back({{b, c, p, 0}, {-1, -1, -1, 0}});
            m_cells.push_back({{c, a, p, 0}, {-1, -1, -1, 0}});
            link(4 * t, ab);
            link(4 * s, bc);
            link(4 * s + 4, ca);
            link(4 * t + 1, 4 * s + 2);
            link(4 * s + 1, 4 * s + 6);
            link(4 * s + 5, 4 * t + 2);
            for (const int e : {4 * t, 4 * s, 4 * s + 4}) m_stack.push_back(e);
        }
        if (triangle_count() == count) break;
        relax_stack(job);
    }
    return !job.IsCancelled();
}

}  // namespace ml::holes
