/*
 * Runs Dijkstra's algorithm along the mesh edges, once for each pair of neighbouring stops, and
 * joins the parts into one path. For each part Search leaves distances and parents in the shared
 * nodes, and Append reads the parents back, so the nodes may be cleared only after both.
 */
#include "VexelCAD/library/deform/xGeodesicPath.h"

#include <algorithm>

template <class Nodes>
bool xGeodesicPathSearch<Nodes>::Trace(const ml::topology::point_point_connectivity& direct,
                                       std::span<const ml::vec3f> points, std::span<const int> stops,
                                       const std::vector<float>& weights) {
    m_path.clear();
    for (const int stop : stops)
        if (stop < 0 || stop >= direct.size() || !m_nodes.contains(stop)) return false;
    if (stops.empty()) return false;
    for (std::size_t i = 1; i < stops.size(); ++i) {
        const bool found = Search(direct, points, stops[i - 1], stops[i], weights);
        if (found) Append(stops[i - 1], stops[i]);
        m_nodes.clear();
        if (!found) {
            m_path.clear();
            return false;
        }
        // With the stops 2, 7, 9 the first part ends in 7 and the second begins with it. Each part
        // drops its end, and the last stop is added after the loop, which also makes a path of one
        // point from a single stop.
        m_path.pop_back();  // the next part begins with it
    }
    m_path.push_back(stops.back());
    return true;
}

template <class Nodes>
bool xGeodesicPathSearch<Nodes>::Search(const ml::topology::point_point_connectivity& direct,
                                        std::span<const ml::vec3f> points, int from, int to,
                                        const std::vector<float>& weights) {
    m_heap.assign(1, {0, from});
    auto& start = m_nodes[from];
    start.distance = 0;
    start.parent = from;
    while (!m_heap.empty()) {
        // Entries compare in reverse, so the top of the heap is the nearest point.
        std::pop_heap(m_heap.begin(), m_heap.end());
        const int point = m_heap.back().point;
        m_heap.pop_back();
        // A point is pushed again whenever its cost falls; its older entries stay in the heap and
        // are skipped here.
        if (std::exchange(m_nodes[point].settled, true)) continue;
        if (point == to) return true;
        const float distance = m_nodes[point].distance;
        for (const int next : direct[point]) {
            auto& node = m_nodes[next];
            const float cost = distance + ml::distance(points[point], points[next]) + weights[next];
            if (node.settled || !(cost < node.distance)) continue;
            node.distance = cost;
            node.parent = point;
            m_heap.push_back({cost, next});
            std::push_heap(m_heap.begin(), m_heap.end());
        }
    }
    return false;
}

template <class Nodes>
void xGeodesicPathSearch<Nodes>::Append(int from, int to) {
    const auto begin = static_cast<std::ptrdiff_t>(m_path.size());
    // Parents lead backwards, so the part is gathered from its end and then turned round, without
    // touching the parts before it.
    m_path.push_back(to);
    while (m_path.back() != from) m_path.push_back(m_nodes[m_path.back()].parent);
    std::reverse(m_path.begin() + begin, m_path.end());
}

// The bodies are visible only here, so another kind of node storage needs its own line.
template class xGeodesicPathSearch<ml::graph::node_array>;
template class xGeodesicPathSearch<ml::graph::node_map>;
