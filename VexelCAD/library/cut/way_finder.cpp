/*
 * Searches a way over a triangle mesh by hopping from edge to edge. find lays a plane through both
 * places, then takes the cheapest open node from a queue, and expand offers one place on each edge
 * of the triangles around it, mostly where the plane crosses. Node 0 is the start and node 1 the
 * end, which relax, expand and the walk back rely on. The nodes, queue and polygon lists are
 * members that find refills for each search.
 */
#include "VexelCAD/library/cut/way_finder.h"

#include <algorithm>

#include "VexelCAD/library/cut/split_triangle.h"

namespace ml::csg {
namespace {

/// Where on a-b comes nearest to the line from p to q, as a part of a-b.
double nearest_on_edge(const vec3d& a, const vec3d& b, const vec3d& p, const vec3d& q) {
    // Solves for the nearest points of two endless lines, then clamps to the edge. For a = (0,0),
    // b = (2,0), p = (1,-1), q = (1,1): uu = vv = 4, uv = 0, det = 16, and (0 + 4 * 2) / 16 gives
    // 0.5.
    const vec3d u = b - a, v = q - p, w = a - p;
    const double uu = dot(u, u), uv = dot(u, v), vv = dot(v, v), det = uu * vv - uv * uv;
    // Near-parallel lines or an edge without length would divide by almost nothing, so the end
    // nearer to q is taken.
    if (!(det > 1e-12 * uu * vv)) return distance2(b, q) < distance2(a, q) ? 1 : 0;
    return std::clamp((uv * dot(w, v) - vv * dot(w, u)) / det, 0.0, 1.0);
}

// Leaves out the position along the edge, so a search holds one node per edge. A mesh point has a
// == b and can't collide with an edge.
long long key(const surface_point& p) {
    return static_cast<long long>(p.at.a) << 32 | p.at.b;
}

}  // namespace

surface_point at_point(int id, int polygon) {
    return {{id, id, id, 0, 0}, polygon};
}

surface_point at_edge(int a, int b, double t, int polygon) {
    // Both triangles at an edge must name it alike: from 7 to 3 at 0.25 becomes from 3 to 7 at
    // 0.75.
    if (a > b) {
        std::swap(a, b);
        t = 1 - t;
    }
    t = on_edge(0, t).u;
    if (t < NearEnd) return at_point(a, polygon);
    if (t > 1 - NearEnd) return at_point(b, polygon);
    return {{a, b, a, t, 0}, polygon};
}

bool way_finder::find(const surface_point& from, const surface_point& to, std::vector<surface_point>& way) {
    m_ground.polygons(from, m_polygons);
    m_ground.polygons(to, m_goals);
    // Places that share a triangle need nothing between them, so `way` stays as it is.
    if (std::find_first_of(m_polygons.begin(), m_polygons.end(), m_goals.begin(), m_goals.end()) != m_polygons.end())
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
        // relax queues a node again when it gets cheaper; the older entries end here.
        if (m_nodes[current].done) continue;
        m_nodes[current].done = true;
        if (current == 1) break;
        expand(current);
    }
    if (m_nodes[1].before < 0) return false;
    const auto begin = static_cast<std::ptrdiff_t>(way.size());
    // Walks back from the end and leaves out both ends. Only the part added here is reversed, as
    // `way` may already hold earlier places.
    for (int i = m_nodes[1].before; i != 0; i = m_nodes[i].before) way.push_back(m_nodes[i].place);
    std::reverse(way.begin() + begin, way.end());
    return true;
}

vec3d way_finder::normal(int polygon) const {
    const auto [a, b, c] = m_ground.triangles[polygon];
    const vec3d p(m_ground.points[a]);
    return normalized(cross(vec3d(m_ground.points[b]) - p, vec3d(m_ground.points[c]) - p));
}

void way_finder::lay_plane(int from, int to) {
    const vec3d along = m_end - m_start;
    m_plane = cross(normal(from) + normal(to), along);
    if (length2(m_plane) <= 1e-12 * length2(along)) {  // opposite walls: any plane through both places
        // Crossing with the axis along which the way extends least can't give a zero vector:
        // (0,0,5) takes the x axis and gives (0,5,0).
        const vec3d a(std::abs(along.x), std::abs(along.y), std::abs(along.z));
        m_plane = cross(along, a.x <= a.y && a.x <= a.z ? vec3d(1, 0, 0)
                               : a.y <= a.z             ? vec3d(0, 1, 0)
                                                        : vec3d(0, 0, 1));
    }
    m_plane = normalized(m_plane);
}

int way_finder::add(const surface_point& place, const vec3d& position) {
    m_nodes.push_back({place, position});
    if (!place.inside()) m_ids.emplace(key(place), static_cast<int>(m_nodes.size()) - 1);
    return static_cast<int>(m_nodes.size()) - 1;
}

void way_finder::relax(int from, int to) {
    node &a = m_nodes[from], &b = m_nodes[to];
    if (b.done) return;
    const bool shortest = m_cost != path_cost::plane_distance;
    const double step = shortest ? ml::distance(a.position, b.position) : std::abs(dot(m_plane, b.position - m_end));
    if (a.distance + step >= b.distance) return;
    b.distance = a.distance + step;
    b.before = from;
    // The straight distance to the end never exceeds what remains, so it steers the search without
    // spoiling the shortest way. Distances from the plane have no such bound, hence 0.
    m_queue.push({b.distance + (shortest ? ml::distance(b.position, m_end) : 0), to});
}

void way_finder::expand(int current) {
    m_ground.polygons(m_nodes[current].place, m_polygons);
    for (const int polygon : m_polygons) {
        // From a triangle that touches the end, the way goes straight there.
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

void way_finder::visit(int current, const surface_point& place) {
    const auto found = m_ids.find(key(place));
    // add may move the nodes in memory; it is finished before relax takes references to them.
    relax(current, found != m_ids.end() ? found->second : add(place, m_ground.position(place)));
}

surface_point way_finder::cross_edge(int a, int b, int polygon, const vec3d& from) const {
    const vec3d p(m_ground.points[a]), q(m_ground.points[b]);
    const double down = dot(m_plane, p - m_end), up = dot(m_plane, q - m_end);
    // With signs that differ the divisor can't be 0: -1 and 3 give -1 / -4 = 0.25 of the way from
    // a to b.
    if ((down < 0) != (up < 0)) return at_edge(a, b, down / (down - up), polygon);
    return at_point(nearest_on_edge(p, q, from, m_end) < 0.5 ? a : b, polygon);
}

}  // namespace ml::csg
