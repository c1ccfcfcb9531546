#include "VexelCAD/library/deform/surface_front.h"

#include <algorithm>
#include <numbers>

namespace ml::geod {

namespace {

constexpr double Tolerance = 1e-6;
constexpr double Flat = 0x1p-26;

/// Where the source lies that is `da` from a and `db` from b, across the edge a-b, as seen from t.
struct unfolded {
    vec3d source;
    double distance = 0;
    bool through_edge = false;  ///< else the way leads through a corner
};

unfolded unfold(const vec3d& ta, const vec3d& tb, double da, double db) {
    unfolded result;
    const vec3d ab = tb - ta;
    const double c2 = length2(ab), sum = da + db, difference = da - db;
    const double j = (sum * sum - c2) * (c2 - difference * difference);
    if (j <= Flat) return result;
    const double root = std::sqrt(j), m = length(cross(ta, tb)), shift = db * db - da * da;
    const double wa = m * (c2 + shift) + root * dot(tb, ab), wb = m * (c2 - shift) - root * dot(ta, ab);
    if (wa < Flat || wb < Flat) return result;
    result.source = (ta * wa + tb * wb) / (2 * m * c2);
    result.distance = length(result.source);
    result.through_edge = true;
    return result;
}

double angle_between(const vec3d& a, const vec3d& b) {
    return std::atan2(length(cross(a, b)), dot(a, b));
}

}  // namespace

surface_front::surface_front(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                             const topology::point_poly_connectivity& around)
    : m_points(points), m_triangles(triangles), m_around(around), m_distances(points.size(), Unreached) {}

void surface_front::clear() {
    for (const int point : m_reached) m_distances[point] = Unreached;
    m_reached.clear();
    m_queue.clear();
}

void surface_front::set(int point, double distance) {
    if (m_distances[point] == Unreached) m_reached.push_back(point);
    m_distances[point] = distance;
}

void surface_front::push(int point) {
    m_queue.push_back({m_distances[point], point});
    std::push_heap(m_queue.begin(), m_queue.end());
}

template <class Update>
void surface_front::spread(double limit, Update&& update) {
    while (!m_queue.empty()) {
        std::pop_heap(m_queue.begin(), m_queue.end());
        const node next = m_queue.back();
        m_queue.pop_back();
        if (next.distance > m_distances[next.point]) continue;  // a shorter way was found since
        for (const int t : m_around[next.point]) {
            const triangle_ids& ids = m_triangles[t];
            const int at = ids[0] == next.point ? 0 : ids[1] == next.point ? 1 : 2;
            const int b = static_cast<int>(ids[(at + 1) % 3]), c = static_cast<int>(ids[(at + 2) % 3]);
            for (const auto& [target, other] : {std::pair(b, c), std::pair(c, b)}) {
                const double known = m_distances[target], beside = m_distances[other];
                if (beside == Unreached || known <= std::min(next.distance, beside)) continue;
                if (update(target, next.point, other) && m_distances[target] < limit) push(target);
            }
        }
    }
}

void surface_front::run(std::span<const long long> seeds, double limit) {
    clear();
    for (const long long seed : seeds) set(static_cast<int>(seed), 0);
    for (const long long seed : seeds)
        for (const int t : m_around[static_cast<int>(seed)])
            for (const long long id : m_triangles[t]) {
                const int point = static_cast<int>(id);
                const double straight = ml::distance(vec3d(m_points[seed]), vec3d(m_points[point]));
                if (straight >= m_distances[point]) continue;
                set(point, straight);
                push(point);
            }
    spread(limit, [&](int target, int a, int b) {
        const vec3d at(m_points[target]);
        const vec3d ta = vec3d(m_points[a]) - at, tb = vec3d(m_points[b]) - at;
        const double da = m_distances[a], db = m_distances[b];
        const unfolded way = unfold(ta, tb, da, db);
        const double found = way.through_edge ? way.distance : std::min(da + length(ta), db + length(tb));
        if (!(found * (1 + Tolerance) < m_distances[target])) return false;
        set(target, found);
        return true;
    });
}

void surface_front::run_polar(int seed, const vec3d& normal, double limit) {
    constexpr double Pi = std::numbers::pi;
    clear();
    m_angles.resize(m_points.size());
    m_angles[seed] = 0;
    set(seed, 0);
    const vec3d center(m_points[seed]);
    vec3d zero;
    for (const int t : m_around[seed])
        for (const long long id : m_triangles[t]) {
            const int point = static_cast<int>(id);
            if (m_distances[point] != Unreached) continue;
            const vec3d way = vec3d(m_points[point]) - center;
            if (m_reached.size() == 1) zero = way;
            set(point, length(way));
            m_angles[point] = std::copysign(angle_between(zero, way), dot(cross(zero, way), normal));
            push(point);
        }
    spread(limit, [&](int target, int a, int b) {
        const vec3d at(m_points[target]);
        const vec3d ta = vec3d(m_points[a]) - at, tb = vec3d(m_points[b]) - at;
        const double da = m_distances[a], db = m_distances[b];
        const unfolded way = unfold(ta, tb, da, db);
        const double through_a = da + length(ta), through_b = db + length(tb);
        const double found = way.through_edge ? way.distance : std::min(through_a, through_b);
        if (!(found * (1 + Tolerance) < m_distances[target])) return false;
        set(target, found);
        // The seed has every angle, so nothing is interpolated beside it.
        if (!way.through_edge || da == 0 || db == 0) {
            m_angles[target] = m_angles[da == 0 ? b : db == 0 ? a : through_a <= through_b ? a : b];
            return true;
        }
        const vec3d sa = ta - way.source, sb = tb - way.source;
        const double share = angle_between(sa, -way.source) / angle_between(sa, sb);
        const double turn = std::remainder(m_angles[b] - m_angles[a], 2 * Pi);
        m_angles[target] = std::remainder(m_angles[a] + share * turn, 2 * Pi);
        return true;
    });
}

}  // namespace ml::geod
