/*
 * Tidies the curves before triangles are split, to keep them from lying on themselves or visiting
 * a point twice. straighten() drops needless points along an edge, divide_stretches() adds the
 * places that curves have on an edge which a curve follows, and leave_out_repetitions() removes
 * the loop between two visits to one point. leave_out_loop() serves both that case and the
 * crossings that split() finds. Repetitions are recognised by id_of(), so the points have to be
 * numbered before.
 */
#include <algorithm>
#include <unordered_map>

#include "VexelCAD/library/cut/curve_divider.h"

namespace ml::vtk::poly {
namespace {

using csg::mixed_less;
using csg::mixed_point;
using csg::surface_curve;
using csg::surface_point;

/// How far along the edge from `edge.a` to `edge.b` a place is; -1 when it isn't on it.
double Along(const mixed_point& edge, const surface_point& p) {
    if (p.on_point()) return p.at.a == edge.a ? 0 : p.at.a == edge.b ? 1 : -1;
    // Both ends have to match in the same order: a place stored from b to a isn't recognised on
    // the edge from a to b.
    return p.on_edge() && p.at.a == edge.a && p.at.b == edge.b ? p.at.u : -1;
}

void Straighten(surface_curve& curve) {
    auto& points = curve.points;
    // `steady` counts the points kept since the last removal, so the loop ends after a full round
    // without a change. It doesn't take a curve below three points.
    for (std::size_t i = 0, steady = 0; points.size() > 3 && steady <= points.size();) {
        const std::size_t count = points.size();
        i %= count;
        const surface_point &p = points[(i + count - 1) % count], &q = points[i], &r = points[(i + 1) % count];
        // The ends of an open curve stay, as one of their neighbours here is only the other end,
        // wrapped round.
        const bool inner = curve.closed || (i > 0 && i + 1 < count);
        // The first of the three places that lies on an edge names it. If all three are mesh
        // points, none does, and q is kept.
        const surface_point* const edge = p.on_edge() ? &p : q.on_edge() ? &q : &r;
        if (inner && edge->on_edge() && Along(edge->at, p) >= 0 && Along(edge->at, q) >= 0 && Along(edge->at, r) >= 0) {
            points.erase(points.begin() + static_cast<std::ptrdiff_t>(i));
            steady = 0;
            // Steps back, because the point before the gap has a new neighbour and may be needless
            // now.
            i = i > 1 ? i - 2 : 0;
        } else {
            ++i;
            ++steady;
        }
    }
}

}  // namespace

void curve_divider::straighten() {
    std::for_each(m_curves.begin(), m_curves.end(), Straighten);
}

bool curve_divider::leave_out_loop(surface_curve& curve, int first, int last, bool samePoint) const {
    auto& points = curve.points;
    const int count = static_cast<int>(points.size());
    double inner = 0, outer = 0;
    // `!curve.closed` counts as 1, since an open curve has one stretch fewer than points.
    for (int i = 0; i < count - !curve.closed; ++i)
        (i >= first && i < last ? inner : outer) +=
            distance(m_ground.position(points[i]), m_ground.position(points[(i + 1) % count]));
    constexpr double Small = 0.25;  // of the whole curve
    // In a curve of length 100 a loop of 25 may go, one of 30 may not. An open curve can only lose
    // the inner way, as the outer one holds its ends.
    if (std::min(inner, curve.closed ? outer : inner) > Small * (inner + outer)) return false;
    // With first 2 and last 5, a shared point removes 2, 3 and 4 and keeps 5, its double. A
    // crossing of the stretches 2-3 and 5-6 removes 3, 4 and 5, and 2 is joined to 6.
    const int begin = first + !samePoint, end = last + !samePoint;
    // If the outer way of a closed curve is the shorter one, the inner points alone become the new
    // closed curve.
    if (!curve.closed || inner <= outer)
        points.erase(points.begin() + begin, points.begin() + end);
    else
        points = std::vector<surface_point>(points.begin() + begin, points.begin() + end);
    return true;
}

bool curve_divider::leave_out_repetitions(surface_curve& curve) const {
    for (bool again = true; again;) {
        again = false;
        std::unordered_map<int, int> seen;
        for (int i = 0; i < static_cast<int>(curve.points.size()) && !again; ++i) {
            const auto [before, fresh] = seen.emplace(id_of(curve.points[i]), i);
            if (fresh) continue;
            if (!leave_out_loop(curve, before->second, i, true)) return false;
            // The removal has shifted the indices in `seen`, so the search begins anew.
            again = true;
        }
    }
    return true;
}

void curve_divider::divide_stretches() {
    std::vector<surface_point> places;
    for (const surface_curve& curve : m_curves)
        for (const surface_point& p : curve.points)
            if (p.on_edge()) places.push_back(p);
    // The search below relies on this order: it expects the places of one edge side by side, with
    // growing u.
    std::sort(places.begin(), places.end(), [](const auto& p, const auto& q) { return mixed_less(p.at, q.at); });
    places.erase(std::unique(places.begin(), places.end(), csg::same_place), places.end());
    for (surface_curve& curve : m_curves) {
        std::vector<surface_point> points;
        const std::size_t count = curve.points.size();
        for (std::size_t i = 0; i < count; ++i) {
            const surface_point &p = curve.points[i], &q = curve.points[(i + 1) % count];
            points.push_back(p);
            if (i + 1 == count && !curve.closed) continue;
            mixed_point edge = p.on_edge() ? p.at : q.at;
            // Two mesh points don't name an edge by themselves, so a key is made from their ids,
            // the smaller one first.
            if (p.on_point() && q.on_point()) edge = {std::min(p.at.a, q.at.a), std::max(p.at.a, q.at.a), 0, 0, 0};
            const double from = Along(edge, p), to = Along(edge, q);
            if (from < 0 || to < 0 || edge.a == edge.b) continue;
            // c equal to a marks a place on an edge; the key needs it to compare like the places
            // in the list.
            edge.c = edge.a;
            edge.v = 0;
            const auto limit = [&](double t) {
                edge.u = t;
                return std::lower_bound(
                    places.begin(), places.end(), edge,
                    [](const surface_point& x, const mixed_point& e) { return mixed_less(x.at, e); });
            };
            const std::size_t before = points.size();
            // Takes only what lies strictly between p and q, which are in the curve already. From
            // 0.2 to 0.7, with places at 0.2, 0.5 and 0.7, just 0.5 is added.
            for (auto at = limit(std::min(from, to)); at != limit(std::max(from, to)); ++at)
                if (at->at.u > std::min(from, to)) points.push_back(*at);
            // The places were added with growing u, but the curve runs the other way here.
            if (from > to) std::reverse(points.begin() + static_cast<std::ptrdiff_t>(before), points.end());
        }
        curve.points = std::move(points);
    }
}

}  // namespace ml::vtk::poly
