#pragma once

#include <limits>
#include <span>
#include <unordered_map>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

namespace ml::graph {

/// What a path search knows of a point.
struct path_node {
    float distance = std::numeric_limits<float>::infinity();
    int parent = -1;
    bool settled = false;
};

/// Keeps the nodes of all points, for many searches on one mesh.
class node_array {
public:
    void resize(std::size_t points) { m_nodes.resize(points); }
    bool contains(int point) const { return point >= 0 && point < static_cast<int>(m_nodes.size()); }
    path_node& operator[](int point) {
        path_node& node = m_nodes[point];
        if (node.parent == -1) m_touched.push_back(point);
        return node;
    }
    void clear() {
        for (const int point : m_touched) m_nodes[point] = {};
        m_touched.clear();
    }

private:
    std::vector<path_node> m_nodes;
    std::vector<int> m_touched;
};

/// Keeps only the nodes that a search meets, for large graphs.
class node_map {
public:
    bool contains(int) const { return true; }
    path_node& operator[](int point) { return m_nodes[point]; }
    void clear() { m_nodes.clear(); }

private:
    std::unordered_map<int, path_node> m_nodes;
};

}  // namespace ml::graph

/// The shortest way along the edges of a mesh through a list of points. A step costs its length and the weight of the
/// point that it enters. Not for use by two threads at once.
template <class Nodes>
class xGeodesicPathSearch {
public:
    /// False, and an empty path, when a point can't be reached from the one before it, or when the list is empty.
    template <class Iterator>
    bool TracePath(const ml::topology::point_point_connectivity& direct, std::span<const ml::vec3f> points,
                   Iterator first, Iterator last, const std::vector<float>& weights) {
        const std::vector<int> stops(first, last);
        return Trace(direct, points, stops, weights);
    }
    /// Every point of the way, from the first of the list to the last.
    const std::vector<int>& GetPath() const { return m_path; }

protected:
    Nodes m_nodes;

private:
    struct entry {
        float distance;
        int point;
        friend bool operator<(const entry& a, const entry& b) { return a.distance > b.distance; }
    };
    bool Trace(const ml::topology::point_point_connectivity& direct, std::span<const ml::vec3f> points,
               std::span<const int> stops, const std::vector<float>& weights);
    bool Search(const ml::topology::point_point_connectivity& direct, std::span<const ml::vec3f> points, int from,
                int to, const std::vector<float>& weights);
    void Append(int from, int to);

    std::vector<entry> m_heap;
    std::vector<int> m_path;
};

class xGeodesicPath : public xGeodesicPathSearch<ml::graph::node_array> {
public:
    explicit xGeodesicPath(std::size_t points = 0) { InitializeBuffers(points); }
    /// Needed before tracing: the number of points of the mesh.
    void InitializeBuffers(std::size_t points) { m_nodes.resize(points); }
};

/// The same without buffers of the mesh's size.
class xGeodesicPathWithMap : public xGeodesicPathSearch<ml::graph::node_map> {};
