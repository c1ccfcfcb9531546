#include "VexelCAD/library/deform/exact_distances.h"

#include <algorithm>
#include <limits>
#include <numbers>
#include <queue>

namespace ml::geod {

namespace {

constexpr double Unreached = std::numeric_limits<double>::infinity();

struct vec2 {
    double x, y;
};
double distance(const vec2& a, const vec2& b) {
    return std::hypot(a.x - b.x, a.y - b.y);
}

/// The part of an edge that a source sees straight across the triangles before it. The edge lies on the x axis, from
/// its first end at 0; the source below it.
struct window {
    int triangle, edge;  ///< the light comes out of this triangle
    double begin, end;   ///< the lit part
    vec2 source;
    double before;  ///< the way to the source
    double nearest;
    friend bool operator<(const window& a, const window& b) { return a.nearest > b.nearest; }
};

class search {
public:
    search(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
           const topology::point_poly_connectivity& around)
        : m_points(points),
          m_triangles(triangles),
          m_around(around),
          m_across(topology::compute_polygon_half_edges(triangles, around)),
          m_distances(points.size(), Unreached) {}

    std::vector<double> run(int source) {
        m_distances[source] = 0;
        spread_from(source);
        while (!m_windows.empty()) {
            const window w = m_windows.top();
            m_windows.pop();
            pass_on(w);
        }
        return std::move(m_distances);
    }

private:
    int id(int triangle, int corner) const { return static_cast<int>(m_triangles[triangle][corner % 3]); }
    double length(int a, int b) const { return ml::distance(vec3d(m_points[a]), vec3d(m_points[b])); }

    /// Shortest ways bend only at points with more than a full turn around them and on the boundary.
    bool bends_ways(int point) const {
        double turn = 0;
        for (const int t : m_around[point]) {
            const int at = corner_of(t, point);
            if (m_across[t][at] < 0 || m_across[t][(at + 2) % 3] < 0) return true;
            const vec3d here(m_points[point]);
            const vec3d u = vec3d(m_points[id(t, at + 1)]) - here, v = vec3d(m_points[id(t, at + 2)]) - here;
            turn += std::atan2(ml::length(cross(u, v)), dot(u, v));
        }
        return turn > 2 * std::numbers::pi + 1e-6;
    }
    int corner_of(int triangle, int point) const {
        return id(triangle, 0) == point ? 0 : id(triangle, 1) == point ? 1 : 2;
    }

    void reach(int point, double distance) {
        if (!(distance < m_distances[point] * (1 - 1e-12))) return;
        m_distances[point] = distance;
        if (bends_ways(point)) spread_from(point);
    }

    void spread_from(int point) {
        const double before = m_distances[point];
        for (const int t : m_around[point]) {
            const int at = corner_of(t, point), a = id(t, at + 1), b = id(t, at + 2);
            reach(a, before + length(point, a));
            reach(b, before + length(point, b));
            const double ab = length(a, b), pa = length(point, a), pb = length(point, b);
            if (!(ab > 0)) continue;
            const double x = (pa * pa - pb * pb + ab * ab) / (2 * ab);
            add({t, (at + 1) % 3, 0, ab, {x, -std::sqrt(std::max(0., pa * pa - x * x))}, before, 0});
        }
    }

    void add(window w) {
        if (!(w.end - w.begin > 1e-9)) return;
        const int a = id(w.triangle, w.edge), b = id(w.triangle, w.edge + 1), c = id(w.triangle, w.edge + 2);
        const double ab = length(a, b), ac = length(a, c), bc = length(b, c);
        const double cx = (ac * ac - bc * bc + ab * ab) / (2 * ab);
        const vec2 first{w.begin, 0}, last{w.end, 0}, behind{cx, -std::sqrt(std::max(0., ac * ac - cx * cx))};
        // A known way around a corner that is no longer than the straight one makes the window useless.
        const double to_first = w.before + distance(w.source, first), to_last = w.before + distance(w.source, last);
        const double slack = 1e-9 * to_last;
        if (m_distances[a] + w.end + slack < to_last || m_distances[b] + ab - w.begin + slack < to_first) return;
        if (behind.y > w.source.y) {  // the corner behind lies beside the light, and reaches its far end across it
            const double side = w.source.x + (behind.x - w.source.x) * -w.source.y / (behind.y - w.source.y);
            const vec2& far = side < (w.begin + w.end) / 2 ? last : first;
            if (m_distances[c] + distance(behind, far) + slack < w.before + distance(w.source, far)) return;
        }
        w.nearest = w.before + distance(w.source, {std::clamp(w.source.x, w.begin, w.end), 0});
        m_windows.push(w);
    }

    /// Lets the light of a window fall through the triangle behind it.
    void pass_on(const window& w) {
        const int next = m_across[w.triangle][w.edge];
        if (next < 0) return;
        const int a = id(w.triangle, w.edge), b = id(w.triangle, w.edge + 1);
        const int at_a = corner_of(next, a), at_b = corner_of(next, b), at_p = 3 - at_a - at_b, p = id(next, at_p);
        const double ab = length(a, b), ap = length(a, p), bp = length(b, p);
        const double x = (ap * ap - bp * bp + ab * ab) / (2 * ab);
        const vec2 top{x, std::sqrt(std::max(0., ap * ap - x * x))}, s = w.source;
        // Where the ray to the top crosses the edge.
        const double through = s.x + (top.x - s.x) * -s.y / std::max(top.y - s.y, 1e-300);
        if (through >= w.begin - 1e-9 && through <= w.end + 1e-9) reach(p, w.before + distance(s, top));
        light_side(w, next, at_a, at_p, {0, 0}, top, w.begin, std::min(w.end, through));
        light_side(w, next, at_b, at_p, {ab, 0}, top, std::max(w.begin, through), w.end);
    }

    /// The light that enters between `from` and `to` falls on the side from one end of the edge, `foot`, to the top.
    void light_side(const window& w, int triangle, int at_foot, int at_top, const vec2& base, const vec2& top,
                    double from, double to) {
        if (!(to - from > 1e-9)) return;
        const double side = distance(base, top);
        const vec2 along{(top.x - base.x) / side, (top.y - base.y) / side};
        const auto meets = [&](double entry) {  // how far from the foot a ray meets the side
            const vec2 way{entry - w.source.x, -w.source.y}, start{base.x - w.source.x, base.y - w.source.y};
            const double turn = along.x * way.y - along.y * way.x;
            return std::clamp((start.y * way.x - start.x * way.y) / turn, 0., side);
        };
        const double a = meets(from), b = meets(to);
        const vec2 seen{w.source.x - base.x, w.source.y - base.y};
        const double x = seen.x * along.x + seen.y * along.y, y = std::abs(seen.x * along.y - seen.y * along.x);
        // The triangle's edges run round it; the new one may start at the top.
        const bool from_foot = (at_foot + 1) % 3 == at_top;
        const double begin = std::min(a, b), end = std::max(a, b);
        if (from_foot)
            add({triangle, at_foot, begin, end, {x, -y}, w.before, 0});
        else
            add({triangle, at_top, side - end, side - begin, {side - x, -y}, w.before, 0});
    }

    std::span<const vec3f> m_points;
    std::span<const triangle_ids> m_triangles;
    const topology::point_poly_connectivity& m_around;
    const topology::polygon_half_edges m_across;
    std::vector<double> m_distances;
    std::priority_queue<window> m_windows;
};

}  // namespace

std::vector<double> exact_distances(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                    const topology::point_poly_connectivity& around, int source) {
    return search(points, triangles, around).run(source);
}

}  // namespace ml::geod
