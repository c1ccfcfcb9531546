#include "VexelCAD/library/cut/surface_curve.h"

#include <algorithm>
#include <queue>
#include <unordered_map>

#include "VexelCAD/library/cut/crossing.h"
#include "VexelCAD/library/cut/split_triangle.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::csg {
namespace {

constexpr double Near = 0x1p-24;  // so close to the end of an edge counts as the end

surface_point at_point(int id, int polygon) {
    return {{id, id, id, 0, 0}, polygon};
}

surface_point at_edge(int a, int b, double t, int polygon) {
    if (a > b) {
        std::swap(a, b);
        t = 1 - t;
    }
    t = on_edge(0, t).u;
    if (t < Near) return at_point(a, polygon);
    if (t > 1 - Near) return at_point(b, polygon);
    return {{a, b, a, t, 0}, polygon};
}

/// Where on a-b comes nearest to the line from p to q, as a part of a-b.
double nearest_on_edge(const vec3d& a, const vec3d& b, const vec3d& p, const vec3d& q) {
    const vec3d u = b - a, v = q - p, w = a - p;
    const double uu = dot(u, u), uv = dot(u, v), vv = dot(v, v), det = uu * vv - uv * uv;
    if (!(det > 1e-12 * uu * vv)) return distance2(b, q) < distance2(a, q) ? 1 : 0;
    return std::clamp((uv * dot(w, v) - vv * dot(w, u)) / det, 0.0, 1.0);
}

/// Finds the way over the surface from one place to another, along the plane through both that stands upright on the
/// surface there.
class way_finder {
public:
    way_finder(const curve_ground& ground, path_cost cost) : m_ground(ground), m_cost(cost) {}

    /// Adds the places between the two. False when no way leads there.
    bool find(const surface_point& from, const surface_point& to, std::vector<surface_point>& way) {
        m_ground.polygons(from, m_polygons);
        m_ground.polygons(to, m_goals);
        if (std::find_first_of(m_polygons.begin(), m_polygons.end(), m_goals.begin(), m_goals.end()) !=
            m_polygons.end())
            return true;
        m_nodes.clear();
        m_ids.clear();
        m_queue = {};
        m_start = m_ground.position(from);
        m_end = m_ground.position(to);
        lay_plane(from.polygon, to.polygon);

        add(from, m_start);
        add(to, m_end);
        m_nodes[0].distance = 0;
        m_queue.push({0, 0});
        while (!m_queue.empty()) {
            const int current = m_queue.top().second;
            m_queue.pop();
            if (m_nodes[current].done) continue;
            m_nodes[current].done = true;
            if (current == 1) break;
            expand(current);
        }
        if (m_nodes[1].before < 0) return false;
        const auto begin = static_cast<std::ptrdiff_t>(way.size());
        for (int i = m_nodes[1].before; i != 0; i = m_nodes[i].before) way.push_back(m_nodes[i].place);
        std::reverse(way.begin() + begin, way.end());
        return true;
    }

private:
    struct node {
        surface_point place;
        vec3d position;
        double distance = std::numeric_limits<double>::max();
        int before = -1;
        bool done = false;
    };

    vec3d normal(int polygon) const {
        const auto [a, b, c] = m_ground.triangles[polygon];
        const vec3d p(m_ground.points[a]);
        return normalized(cross(vec3d(m_ground.points[b]) - p, vec3d(m_ground.points[c]) - p));
    }

    void lay_plane(int from, int to) {
        const vec3d along = m_end - m_start;
        m_plane = cross(normal(from) + normal(to), along);
        if (length2(m_plane) <= 1e-12 * length2(along)) {  // opposite walls: any plane through both places
            const vec3d a(std::abs(along.x), std::abs(along.y), std::abs(along.z));
            m_plane = cross(along, a.x <= a.y && a.x <= a.z ? vec3d(1, 0, 0)
                                   : a.y <= a.z             ? vec3d(0, 1, 0)
                                                            : vec3d(0, 0, 1));
        }
        m_plane = normalized(m_plane);
    }

    static long long key(const surface_point& p) { return static_cast<long long>(p.at.a) << 32 | p.at.b; }

    int add(const surface_point& place, const vec3d& position) {
        m_nodes.push_back({place, position});
        if (!place.inside()) m_ids.emplace(key(place), static_cast<int>(m_nodes.size()) - 1);
        return static_cast<int>(m_nodes.size()) - 1;
    }

    void relax(int from, int to) {
        node &a = m_nodes[from], &b = m_nodes[to];
        if (b.done) return;
        const bool shortest = m_cost != path_cost::plane_distance;
        const double step =
            shortest ? ml::distance(a.position, b.position) : std::abs(dot(m_plane, b.position - m_end));
        if (a.distance + step >= b.distance) return;
        b.distance = a.distance + step;
        b.before = from;
        m_queue.push({b.distance + (shortest ? ml::distance(b.position, m_end) : 0), to});
    }

    /// The places that lead on from here: one on each edge of the triangles around.
    void expand(int current) {
        m_ground.polygons(m_nodes[current].place, m_polygons);
        for (const int polygon : m_polygons) {
            if (std::find(m_goals.begin(), m_goals.end(), polygon) != m_goals.end()) {
                relax(current, 1);
                continue;
            }
            const triangle_ids& ids = m_ground.triangles[polygon];
            for (int k = 0; k < 3; ++k) {
                const int a = static_cast<int>(ids[k]), b = static_cast<int>(ids[(k + 1) % 3]);
                if (a != b) visit(current, cross_edge(a, b, polygon, m_nodes[current].position));
            }
        }
    }

    void visit(int current, const surface_point& place) {
        const auto found = m_ids.find(key(place));
        relax(current, found != m_ids.end() ? found->second : add(place, m_ground.position(place)));
    }

    surface_point cross_edge(int a, int b, int polygon, const vec3d& from) const {
        const vec3d p(m_ground.points[a]), q(m_ground.points[b]);
        const double down = dot(m_plane, p - m_end), up = dot(m_plane, q - m_end);
        if ((down < 0) != (up < 0)) return at_edge(a, b, down / (down - up), polygon);
        return at_point(nearest_on_edge(p, q, from, m_end) < 0.5 ? a : b, polygon);
    }

    const curve_ground& m_ground;
    const path_cost m_cost;
    vec3d m_start, m_end, m_plane;
    std::vector<node> m_nodes;
    std::unordered_map<long long, int> m_ids;
    using entry = std::pair<double, int>;
    std::priority_queue<entry, std::vector<entry>, std::greater<>> m_queue;
    std::vector<int> m_polygons, m_goals;
};

}  // namespace

bool same_place(const surface_point& p, const surface_point& q) {
    return p.at.a == q.at.a && p.at.b == q.at.b && p.at.c == q.at.c && p.at.u == q.at.u && p.at.v == q.at.v;
}

surface_point curve_ground::closest(const vec3f& query) const {
    const rtree::closest_point found = tree->closest(query);
    if (!found) return at_point(0, -1);
    const triangle_ids& ids = triangles[found.id];
    const int k = geom::index_of(found.where);
    if (geom::is_corner(found.where)) return at_point(static_cast<int>(ids[k]), found.id);
    const vec3d a(points[ids[0]]), b(points[ids[1]]), c(points[ids[2]]), q(query);
    const auto edge = [&](int i) {
        const int from = static_cast<int>(ids[i]), to = static_cast<int>(ids[(i + 1) % 3]);
        const vec3d p(points[from]), along = vec3d(points[to]) - p;
        return at_edge(from, to, std::clamp(dot(q - p, along) / length2(along), 0.0, 1.0), found.id);
    };
    if (geom::is_edge(found.where)) return edge(k);
    const vec3d normal = cross(b - a, c - a);
    const double area = length2(normal);
    const double u = dot(cross(q - a, c - a), normal) / area, v = dot(cross(b - a, q - a), normal) / area;
    if (!(v > Near)) return edge(0);
    if (!(u > Near)) return edge(2);
    if (!(u + v < 1 - Near)) return edge(1);
    return {{static_cast<int>(ids[0]), static_cast<int>(ids[1]), static_cast<int>(ids[2]), u, v}, found.id};
}

vec3d curve_ground::position(const surface_point& p) const {
    return mix(points, p.at);
}

void curve_ground::polygons(const surface_point& p, std::vector<int>& out) const {
    out.clear();
    if (p.inside()) {
        out.push_back(p.polygon);
        return;
    }
    for (const int polygon : (*around)[p.at.a]) {
        const triangle_ids& ids = triangles[polygon];
        if (std::find(ids.begin(), ids.end(), p.at.b) != ids.end()) out.push_back(polygon);
    }
}

surface_curve lay_curve(const curve_ground& ground, std::span<const vec3f> curve, path_cost cost) {
    surface_curve result;
    const long count = static_cast<long>(curve.size());
    if (count == 0 || ground.triangles.empty()) return result;
    result.closed = count > 2 && curve.front() == curve.back();
    std::vector<surface_point> stops(count);
    alg::parallel_for(
        count, [&](long i) { stops[i] = ground.closest(curve[i]); }, 16);
    for (long i = 0; i < count; ++i)
        result.distance =
            std::max(result.distance, static_cast<float>(distance(ground.position(stops[i]), vec3d(curve[i]))));

    std::vector<std::vector<surface_point>> ways(count - 1);
    std::vector<unsigned char> gaps(count - 1);
    alg::parallel_blocks(count - 1, 4, [&](long begin, long end) {
        way_finder finder(ground, cost);
        for (long i = begin; i < end; ++i) gaps[i] = !finder.find(stops[i], stops[i + 1], ways[i]);
    });
    const auto add = [&](const surface_point& p) {
        if (result.points.empty() || !same_place(result.points.back(), p)) result.points.push_back(p);
    };
    for (long i = 0; i + 1 < count; ++i) {
        add(stops[i]);
        for (const surface_point& p : ways[i]) add(p);
        result.gaps += gaps[i];
    }
    if (!result.closed) add(stops.back());
    while (result.closed && result.points.size() > 1 && same_place(result.points.front(), result.points.back()))
        result.points.pop_back();
    return result;
}

}  // namespace ml::csg
