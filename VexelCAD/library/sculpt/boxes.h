#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"

namespace ml::sculpt {

/// Finds places on a surface that changes: a tree of boxes that is mended where triangles move, come and go. It reads
/// the triangles themselves from the mesh.
class boxes {
public:
    struct surface {
        std::span<const vec3f> points;
        std::span<const triangle_ids> triangles;
    };

    explicit boxes(const rtree::triangles& tree);

    /// After changes, call refit with all triangles that moved or came.
    void add(int triangle, const vec3f& place);
    void remove(int triangle);
    void resize(int triangles);
    void refit(std::span<const int> triangles, const surface& mesh);

    /// The first crossing in front of the ray's origin, from either side.
    rtree::ray_hit first_hit(const rtree::ray& ray, const surface& mesh) const;
    rtree::closest_point closest(const vec3f& query, const surface& mesh) const;

private:
    box3f bounds(int node) const;
    void set(int slot, const box3f& box);
    void update(std::vector<int>& leaves, const surface& mesh);

    buffer<bvh::node> m_nodes;
    buffer<int> m_parent;    // of each node, as 4 * node + child; -1 for the root
    buffer<int> m_leafSlot;  // of each leaf, the same way
    buffer<int> m_first;     // of each leaf its first triangle, or -1
    buffer<int> m_next;      // of each triangle the next one in its leaf, or -1
    buffer<int> m_leaf;      // of each triangle its leaf, or -1
    std::vector<int> m_shrunk;
};

}  // namespace ml::sculpt
