/*
 * Lays a polyline on a mesh in three steps. Each curve point first moves to its closest place on
 * the surface, then a way over the mesh is searched between each two neighbours, and last the
 * stops and ways are joined in order without repeats. The first two steps run in parallel and
 * write to slots of their own, so the joining needs no locks.
 */
#include "VexelCAD/library/cut/surface_curve.h"

#include <algorithm>
#include <atomic>
#include <mutex>

#include "VexelCAD/library/cut/crossing.h"
#include "VexelCAD/library/cut/way_finder.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::csg {
// Exact comparison works because a place is written in one way only. The polygon is left out: the
// same edge or point can be reached from different triangles.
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
        // The share of the way along the edge, from projecting the query on it; clamped because
        // the foot may lie past an end.
        return at_edge(from, to, std::clamp(dot(q - p, along) / length2(along), 0.0, 1.0), found.id);
    };
    if (geom::is_edge(found.where)) return edge(k);
    const vec3d normal = cross(b - a, c - a);
    const double area = length2(normal);
    // Each is the area of a part triangle over that of the whole, so they are 0 on the edge
    // opposite to their corner.
    const double u = dot(cross(q - a, c - a), normal) / area, v = dot(cross(b - a, q - a), normal) / area;
    // Places too close to an edge are moved onto it. The tests are negated so that NaN, as from a
    // triangle without area, also ends on an edge.
    if (!(v > NearEnd)) return edge(0);
    if (!(u > NearEnd)) return edge(2);
    if (!(u + v < 1 - NearEnd)) return edge(1);
    return {{static_cast<int>(ids[0]), static_cast<int>(ids[1]), static_cast<int>(ids[2]), u, v}, found.id};
}

vec3d curve_ground::position(const surface_point& p) const {
    return mix(points, p.at);
}

// At a point a equals b, so each triangle around it passes; on an edge only those that have its
// other end too.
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

namespace {

/// The connected pieces of a mesh. Looked up only once a search has failed: those that look for a way from one piece to
/// another go through all of it.
class islands {
public:
    explicit islands(const curve_ground& ground) : m_ground(ground) {}
    void find() {
        // Other threads that come here wait until the labels are complete.
        std::call_once(m_once, [&] {
            m_labels.resize(m_ground.triangles.size());
            graph::find_connected_components(std::span<int>(m_labels), [&](int i, auto&& push) {
                // One triangle for each corner is enough: all those around a point link to the
                // same first one.
                for (const long long id : m_ground.triangles[i]) push((*m_ground.around)[static_cast<int>(id)].front());
            });
            m_known = true;
        });
    }
    // False as long as nothing is known, which merely means that the search is tried.
    bool apart(const surface_point& p, const surface_point& q) const {
        return m_known && m_labels[p.polygon] != m_labels[q.polygon];
    }

private:
    const curve_ground& m_ground;
    std::once_flag m_once;
    std::atomic<bool> m_known{false};
    std::vector<int> m_labels;
};

}  // namespace

surface_curve lay_curve(const curve_ground& ground, std::span<const vec3f> curve, path_cost cost, const Job& job) {
    surface_curve result;
    const long count = static_cast<long>(curve.size());
    if (count == 0 || ground.triangles.empty()) return result;
    // Two equal points alone don't make a closed curve.
    result.closed = count > 2 && curve.front() == curve.back();
    std::vector<surface_point> stops(count);
    alg::parallel_for(
        count, [&](long i) { stops[i] = ground.closest(curve[i]); }, 16);
    for (long i = 0; i < count; ++i)
        result.distance =
            std::max(result.distance, static_cast<float>(distance(ground.position(stops[i]), vec3d(curve[i]))));

    std::vector<std::vector<surface_point>> ways(count - 1);
    std::vector<unsigned char> gaps(count - 1);
    islands pieces(ground);
    alg::parallel_blocks(count - 1, 4, [&](long begin, long end) {
        way_finder finder(ground, cost);
        for (long i = begin; i < end && !job.IsCancelled(); ++i) {
            // Bytes and not vector<bool>, whose neighbouring bits can't be written from different
            // threads.
            gaps[i] = pieces.apart(stops[i], stops[i + 1]) || !finder.find(stops[i], stops[i + 1], ways[i]);
            if (gaps[i]) pieces.find();
        }
    });
    const auto add = [&](const surface_point& p) {
        if (result.points.empty() || !same_place(result.points.back(), p)) result.points.push_back(p);
    };
    for (long i = 0; i + 1 < count; ++i) {
        add(stops[i]);
        for (const surface_point& p : ways[i]) add(p);
        result.gaps += gaps[i];
    }
    // The last stop of a closed curve is its first again.
    if (!result.closed) add(stops.back());
    // The last way may still end at the first place. One point stays if the whole curve falls on a
    // single place.
    while (result.closed && result.points.size() > 1 && same_place(result.points.front(), result.points.back()))
        result.points.pop_back();
    return result;
}

}  // namespace ml::csg
