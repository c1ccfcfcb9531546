/*
 * Computes distances along a mesh with a front that grows from the nearest waiting point. `run`
 * and `run_polar` clear the last search, give the points around the seeds their straight distance
 * and queue them; `spread` then carries distances across triangles with `find_way`. `m_reached`
 * records what a search touched, so that clearing costs no more than the search did. `run_polar`
 * also passes a callback that derives an angle whenever a distance improves.
 */
#include "VexelCAD/library/deform/surface_front.h"

#include <algorithm>
#include <numbers>

namespace ml::geod {

namespace {

// The relative gain a new distance must bring. Without it, rounding could queue points again for
// next to nothing.
constexpr double Tolerance = 1e-6;
constexpr double Flat = 0x1p-26;

/// How a point is reached from two others, a and b, that know their distances. Places are seen from that point.
struct way_type {
    double distance;
    vec3d source;         ///< across the edge a-b, as far from both as they know
    double through = -1;  ///< or the way leads through a corner: 0 for a, 1 for b
};

// Unfolds the source into the triangle's plane. `j` is 16 times the squared area of a triangle
// with sides |ab|, da and db, so it is positive only if such a triangle exists. With a = (1, 0), b
// = (0, 1) and da = db = 1, j is 4, both weights are 4 and the source is (1, 1), at distance 1.41.
// A negative weight means that the straight line misses the edge, and the way follows a corner
// instead.
way_type find_way(const vec3d& a, const vec3d& b, double da, double db) {
    const vec3d ab = b - a;
    const double c2 = length2(ab), sum = da + db, difference = da - db;
    const double j = (sum * sum - c2) * (c2 - difference * difference);
    if (j > Flat) {
        const double root = std::sqrt(j), m = length(cross(a, b)), shift = db * db - da * da;
        const double wa = m * (c2 + shift) + root * dot(b, ab), wb = m * (c2 - shift) - root * dot(a, ab);
        if (wa >= Flat && wb >= Flat) {
            const vec3d source = (a * wa + b * wb) / (2 * m * c2);
            return {length(source), source};
        }
    }
    const double through_a = da + length(a), through_b = db + length(b);
    return {std::min(through_a, through_b), {}, through_a <= through_b ? 0. : 1.};
}

// atan2 stays accurate near 0 and pi, where an arc cosine loses digits.
double angle_between(const vec3d& a, const vec3d& b) {
    return std::atan2(length(cross(a, b)), dot(a, b));
}

}  // namespace

surface_front::surface_front(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                             const topology::point_poly_connectivity& around)
    : m_triangles(triangles), m_around(around), m_points(points.size()) {
    for (std::size_t i = 0; i < points.size(); ++i) m_points[i].at = points[i];
}

void surface_front::clear() {
    // Rebuilding the entry from its position puts the other fields back to their defaults.
    for (const int point : m_reached) m_points[point] = {m_points[point].at};
    m_reached.clear();
    m_queue.clear();
}

// Distances have to be written through here: a point missing from `m_reached` would keep its value
// in the next search.
void surface_front::set(int point, double distance) {
    if (m_points[point].distance == Unreached) m_reached.push_back(point);
    m_points[point].distance = distance;
}

// The entry copies the distance, so that must be set first. An older entry of the same point stays
// in the heap and is skipped when it comes up.
void surface_front::push(int point) {
    m_points[point].waits = true;
    m_queue.push_back({m_points[point].distance, point});
    std::push_heap(m_queue.begin(), m_queue.end());
}

template <class Reached>
void surface_front::spread(double limit, Reached&& reached) {
    while (!m_queue.empty()) {
        std::pop_heap(m_queue.begin(), m_queue.end());
        const node next = m_queue.back();
        m_queue.pop_back();
        if (next.distance > m_points[next.point].distance) continue;  // a shorter way was found since
        m_points[next.point].waits = false;
        for (const int t : m_around[next.point]) {
            const triangle_ids& ids = m_triangles[t];
            const int at = ids[0] == next.point ? 0 : ids[1] == next.point ? 1 : 2;
            const int b = static_cast<int>(ids[(at + 1) % 3]), c = static_cast<int>(ids[(at + 2) % 3]);
            for (const auto& [target, other] : {std::pair(b, c), std::pair(c, b)}) {
                const double known = m_points[target].distance, beside = m_points[other].distance;
                if (beside == Unreached || known <= std::min(next.distance, beside)) continue;
                // A target without a distance gets a first one even so.
                if (m_points[other].waits && known != Unreached) continue;  // its own turn comes later
                const vec3d here(m_points[target].at);
                const way_type way = find_way(vec3d(m_points[next.point].at) - here, vec3d(m_points[other].at) - here,
                                              m_points[next.point].distance, beside);
                // Written as a negation so that NaN is refused too.
                if (!(way.distance * (1 + Tolerance) < known)) continue;
                set(target, way.distance);
                reached(target, next.point, other, way);
                // A point at or beyond the limit keeps its distance but is not queued, which is
                // what ends the search.
                if (way.distance < limit) push(target);
            }
        }
    }
}

void surface_front::run(std::span<const long long> seeds, double limit) {
    clear();
    // Seeds get zero before any neighbour is looked at, so seeds next to each other are not
    // overwritten. They are not queued themselves.
    for (const long long seed : seeds) set(static_cast<int>(seed), 0);
    for (const long long seed : seeds)
        for (const int t : m_around[static_cast<int>(seed)])
            for (const long long id : m_triangles[t]) {
                const int point = static_cast<int>(id);
                const double straight = ml::distance(vec3d(m_points[seed].at), vec3d(m_points[point].at));
                if (!(straight < m_points[point].distance)) continue;
                set(point, straight);
                push(point);
            }
    spread(limit, [](int, int, int, const auto&) {});
}

void surface_front::run_polar(int seed, const vec3d& normal, double limit) {
    constexpr double Pi = std::numbers::pi;
    clear();
    // Old angles remain in place, so an angle means something just for points this search reached.
    m_angles.resize(m_points.size());
    m_angles[seed] = 0;
    set(seed, 0);
    const vec3d center(m_points[seed].at);
    vec3d zero;
    for (const int t : m_around[seed])
        for (const long long id : m_triangles[t]) {
            const int point = static_cast<int>(id);
            if (m_points[point].distance != Unreached) continue;
            const vec3d way = vec3d(m_points[point].at) - center;
            if (!std::isfinite(length2(way))) continue;
            // With the seed alone reached, this is the first usable neighbour, and its direction
            // becomes angle 0.
            if (m_reached.size() == 1) zero = way;
            set(point, length(way));
            // Positive angles turn counterclockwise when seen from the tip of the normal.
            m_angles[point] = std::copysign(angle_between(zero, way), dot(cross(zero, way), normal));
            push(point);
        }
    spread(limit, [&](int target, int a, int b, const auto& way) {
        // The seed has every angle, so nothing is interpolated beside it.
        if (way.through >= 0 || a == seed || b == seed) {
            m_angles[target] = m_angles[a == seed ? b : b == seed ? a : way.through == 0 ? a : b];
            return;
        }
        const vec3d at(m_points[target].at), sa = vec3d(m_points[a].at) - at - way.source,
                                             sb = vec3d(m_points[b].at) - at - way.source;
        // The share of the angle at the source that lies between a and the target: 0 along a, 1
        // along b.
        const double share = angle_between(sa, -way.source) / angle_between(sa, sb);
        // Takes the short way round: from 3 to -3 the turn is 0.28, not -6.
        const double turn = std::remainder(m_angles[b] - m_angles[a], 2 * Pi);
        m_angles[target] = std::remainder(m_angles[a] + share * turn, 2 * Pi);
    });
}

}  // namespace ml::geod
