/*
 * Finds a cheap closed path over mesh edges by one Dijkstra search from each stop to the next, the
 * last leading back to the first. The searches share one object that remembers the points already
 * passed, so later legs pay heavily for entering them. Each leg leaves out its end, which begins
 * the next leg, and so the joined path repeats no stop at the seams. Afterwards places that double
 * back are removed, and what is still passed twice sets `crosses`.
 */
#include "VexelCAD/library/margins/closed_way.h"

#include <algorithm>
#include <limits>
#include <unordered_set>

namespace ml::crest {
namespace {

constexpr float Blocked = 1000;  ///< a point that the way has been to costs as much as this many millimetres

class path_search {
public:
    path_search(const topology::point_point_connectivity& next, std::span<const vec3f> points,
                std::span<const float> costs)
        : m_next(next), m_points(points), m_costs(costs), m_nodes(points.size()), m_used(points.size()) {}

    /// Adds the way to the path, without its end. False when there is none.
    bool go(int from, int to, std::vector<int>& path) {
        // Only nodes that the last search reached are reset, which keeps short legs cheap on a
        // large mesh. `m_used` isn't reset, since it has to last over all legs.
        for (const int i : m_touched) m_nodes[i] = {};
        m_touched.clear();
        m_heap.assign(1, {0, from});
        m_nodes[from] = {0, from, false};
        m_touched.push_back(from);
        while (!m_heap.empty() && m_heap.front().point != to) expand(to);
        // The heap runs dry only when `to` can't be reached from `from`.
        if (m_heap.empty()) return false;
        const auto begin = static_cast<std::ptrdiff_t>(path.size());
        // Follows the predecessors back from `to`, storing each but not `to` itself; reversing
        // then makes the leg begin with `from`.
        for (int i = to; i != from;) path.push_back(i = m_nodes[i].before);
        std::reverse(path.begin() + begin, path.end());
        for (auto i = path.begin() + begin; i != path.end(); ++i) m_used[*i] = 1;
        return true;
    }

private:
    struct node {
        float cost = std::numeric_limits<float>::infinity();
        int before = -1;
        bool settled = false;
    };
    struct entry {
        float cost;
        int point;
        // Turned round, because the standard heap keeps the largest entry in front and the search
        // needs the cheapest.
        bool operator<(const entry& other) const { return cost > other.cost; }
    };

    void expand(int to) {
        std::pop_heap(m_heap.begin(), m_heap.end());
        const int point = m_heap.back().point;
        m_heap.pop_back();
        // A point is pushed again whenever its cost falls. The cheapest entry comes out first, and
        // the outdated ones are dropped here.
        if (std::exchange(m_nodes[point].settled, true)) return;
        for (const int next : m_next[point]) {
            node& n = m_nodes[next];
            if (n.settled) continue;
            // A step of 0.2 mm to a point of cost 3 adds 0.6, or 1000.6 if the way has been there.
            // The target is exempt, since the last leg has to end at the first stop, which is
            // already used. Costs must not be negative.
            const float cost = m_nodes[point].cost + distance(m_points[point], m_points[next]) * m_costs[next] +
                               (m_used[next] && next != to ? Blocked : 0);
            if (!(cost < n.cost)) continue;
            // No predecessor yet means that the point is reached for the first time, so it is
            // noted once for the reset.
            if (n.before < 0) m_touched.push_back(next);
            n.cost = cost;
            n.before = point;
            m_heap.push_back({cost, next});
            std::push_heap(m_heap.begin(), m_heap.end());
        }
    }

    const topology::point_point_connectivity& m_next;
    std::span<const vec3f> m_points;
    std::span<const float> m_costs;
    std::vector<node> m_nodes;
    std::vector<int> m_touched;
    std::vector<entry> m_heap;
    std::vector<unsigned char> m_used;
};

/// Takes out places where the way goes somewhere and straight back.
void remove_spurs(std::vector<int>& way) {
    for (std::size_t i = 0; way.size() > 2 && i < way.size();) {
        const std::size_t next = (i + 1) % way.size(), after = (i + 2) % way.size();
        if (way[i] != way[after]) {
            ++i;
            continue;
        }
        // The larger index goes first, or the smaller erasure would shift it. Across the seam
        // `after` is the smaller one.
        way.erase(way.begin() + std::max(next, after));
        way.erase(way.begin() + std::min(next, after));
        // Removing a spur can bring equal points together further back: 4 5 8 5 4 becomes 4 5 4
        // and then 4. Hence the two steps back.
        i = i > 2 ? i - 2 : 0;
    }
}

}  // namespace

closed_way find_closed_way(const topology::point_point_connectivity& next, std::span<const vec3f> points,
                           std::span<const float> costs, std::span<const int> stops) {
    path_search search(next, points, costs);
    closed_way way;
    for (std::size_t i = 0; i < stops.size(); ++i) {
        const std::size_t begin = way.points.size();
        if (!search.go(stops[i], stops[(i + 1) % stops.size()], way.points)) return {};
        // The middle by number of points, not by length. It is taken before the spurs go, so it
        // may be a point that the final way no longer has.
        way.halfway.push_back(way.points[(begin + way.points.size()) / 2]);
    }
    remove_spurs(way.points);
    std::unordered_set<int> seen;
    for (const int point : way.points) way.crosses |= !seen.insert(point).second;
    return way;
}

}  // namespace ml::crest
