/*
 * Collects the tree nodes with leaves within a ball, so that later searches scan this list instead
 * of descending from the root. `collect` must come first, and its tree must stay alive and
 * unchanged, as only a pointer to it is kept. Answers are complete only for search balls inside
 * the collected one.
 */
#include "VexelCAD/library/ml/vicinity.h"

#include "VexelCAD/library/ml/rtree_leaf.h"

namespace ml::rtree {

void vicinity::collect(const triangles& tree, const vec3f& middle, float reach) {
    m_tree = &tree;
    m_nodes.clear();
    if (tree.empty()) return;
    const std::span<const bvh::node> nodes = tree.tree().nodes();
    const box_distances distances{middle};
    const float reach2 = reach * reach;
    // Taking one node off and adding up to four leaves at most three more per level, so 256
    // entries last for 85 levels.
    std::array<int, 256> stack;
    std::size_t top = 0;
    stack[top++] = 0;
    while (top > 0) {
        const int at = stack[--top];
        const bvh::node& n = nodes[at];
        const float4 d = distances(n);
        bool leaves = false;
        for (int k = 0; k < 4; ++k) {
            // A count of 0 marks an unused slot, above 0 a leaf with that many triangles, below 0
            // a child node whose index is in `first`.
            if (n.count[k] == 0 || !(d[k] <= reach2)) continue;
            if (n.count[k] > 0)
                leaves = true;
            else
                stack[top++] = n.first[k];
        }
        if (leaves) m_nodes.push_back(at);
    }
}

bool vicinity::within(const vec3f& middle, float reach, std::size_t most, std::vector<triangle>& found) const {
    // Gives up before measuring: with most = 60, more than 10 nodes are too many.
    if (m_nodes.size() > most / 6) return false;
    const std::span<const bvh::node> nodes = m_tree->tree().nodes();
    const std::span<const int> ids = m_tree->tree().items();
    const box_distances distances{middle};
    const float reach2 = reach * reach;
    for (const int at : m_nodes) {
        const bvh::node& n = nodes[at];
        const float4 d = distances(n);
        for (int k = 0; k < 4; ++k) {
            if (n.count[k] <= 0 || !(d[k] <= reach2)) continue;
            const float4 away2 = m_tree->m_leaves[n.first[k] / bvh::LeafSize].distances2(middle);
            for (int i = 0; i < n.count[k]; ++i) {
                if (!(away2[i] <= reach2)) continue;
                // Entries already in `found` count towards `most`, and on false those added so far
                // remain.
                if (found.size() == most) return false;
                const auto [a, b, c] = m_tree->at(n.first[k] + i);
                found.push_back({ids[n.first[k] + i], a, b, c});
            }
        }
    }
    return true;
}

closest_vertex vicinity::closest(const vec3f& query, float limit2) const {
    const std::span<const bvh::node> nodes = m_tree->tree().nodes();
    const box_distances distances{query};
    // Shrinks with each hit, which rules out more nodes and leaves; without a hit the result is id
    // -1 with limit2.
    float best = limit2;
    int place = -1;
    for (const int at : m_nodes) {
        const bvh::node& n = nodes[at];
        const float4 d = distances(n);
        if (!any(d < best)) continue;
        for (int k = 0; k < 4; ++k) {
            if (n.count[k] <= 0 || !(d[k] < best)) continue;
            const float4 found = m_tree->m_leaves[n.first[k] / bvh::LeafSize].distances2(query);
            for (int lane = 0; lane < bvh::LeafSize; ++lane)
                if (found[lane] < best) {
                    best = found[lane];
                    place = n.first[k] + lane;
                }
        }
    }
    return {place < 0 ? -1 : m_tree->tree().items()[place], best};
}

}  // namespace ml::rtree
