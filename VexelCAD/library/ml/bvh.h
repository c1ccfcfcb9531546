#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/curve_order.h"

namespace ml {

/// A static tree of boxes with four children a node, the base of the search trees. Its items are numbers
/// 0..n-1. Every leaf has four places for them; unused ones repeat its last item, so that four can always be tested in
/// one step. Read by any number of threads.
class bvh {
public:
    using float4 = float __attribute__((vector_size(16)));
    using int4 = int __attribute__((vector_size(16)));

    /// The boxes of up to four children, side by side, so that one step tests them all.
    struct node {
        float4 min[3]{}, max[3]{};
        int first[4]{};  ///< inner child: its node; leaf: the position of its first item
        int count[4]{};  ///< inner child: -1; leaf: its items; 0: no child, and a box that nothing meets
        box3f box(int child) const {
            return {{min[0][child], min[1][child], min[2][child]}, {max[0][child], max[1][child], max[2][child]}};
        }
    };

    static constexpr int LeafSize = 4;

    bvh() = default;
    /// Of sorted items. It has no boxes yet: they come with fit().
    explicit bvh(const curve_order& order);
    /// Sets the boxes, from those of the leaves: leaf i has the places 4 i to 4 i + 3.
    void fit(std::span<const box3f> leaves);

    bool empty() const { return m_items.empty(); }
    const box3f& bounds() const { return m_bounds; }
    /// By place; some are there more than once.
    std::span<const int> items() const { return m_items; }
    std::span<const node> nodes() const { return m_nodes; }

    /// Calls leaf(first, count) for every leaf whose box passes test(box).
    template <class Test, class Leaf>
    void search(Test&& test, Leaf&& leaf) const {
        if (empty()) return;
        std::array<int, StackSize> stack;
        std::size_t top = 0;
        stack[top++] = 0;
        while (top > 0) {
            const node& n = m_nodes[stack[--top]];
            for (int k = 0; k < 4; ++k) {
                if (n.count[k] == 0 || !test(n.box(k))) continue;
                if (n.count[k] > 0)
                    leaf(n.first[k], n.count[k]);
                else
                    stack[top++] = n.first[k];
            }
        }
    }

    /// Visits leaves from near to far: distances(node) gives the four children's distances, leaf(first, count) looks
    /// at items and returns the distance beyond which nothing matters any more.
    template <class Distances, class Leaf>
    void search_nearest(float limit, Distances&& distances, Leaf&& leaf) const {
        if (empty()) return;
        struct entry {
            float distance;
            int first, count;
        };
        std::array<entry, StackSize> stack;
        std::size_t top = 0;
        entry at{0, 0, -1};
        for (;;) {
            if (at.count > 0) {
                limit = leaf(at.first, at.count);
            } else {
                const node& n = m_nodes[at.first];
                const float4 d = distances(n);
                const std::size_t base = top;
                for (int k = 0; k < 4; ++k) {
                    if (n.count[k] == 0 || !(d[k] <= limit)) continue;
                    // Few enough for an insertion that keeps the nearest on top.
                    std::size_t i = top++;
                    for (; i > base && stack[i - 1].distance < d[k]; --i) stack[i] = stack[i - 1];
                    stack[i] = {d[k], n.first[k], n.count[k]};
                }
            }
            do {
                if (top == 0) return;
                at = stack[--top];
            } while (at.distance > limit);
        }
    }

private:
    static constexpr int MaxDepth = 60;
    static constexpr std::size_t StackSize = 3 * MaxDepth + 4;

    buffer<int> m_items;
    buffer<node> m_nodes;
    std::vector<int> m_parts;  // where runs of nodes begin that refer to none outside, and the end
    box3f m_bounds;
};

}  // namespace ml
