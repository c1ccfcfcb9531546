#pragma once

#include "VexelCAD/library/ml/bvh.h"

namespace ml {

/// Four boxes side by side, tested in one step.
struct four_boxes {
    bvh::float4 min[3], max[3];

    static bvh::float4 all(float x) { return bvh::float4{x, x, x, x}; }
    /// Not 0 in the lanes of those that overlap the other one.
    static bvh::int4 overlap(const bvh::float4 (&min)[3], const bvh::float4 (&max)[3], const box3f& box) {
        bvh::int4 meets = (min[0] <= all(box.max.x)) & (max[0] >= all(box.min.x));
        meets &= (min[1] <= all(box.max.y)) & (max[1] >= all(box.min.y));
        return meets & (min[2] <= all(box.max.z)) & (max[2] >= all(box.min.z));
    }
    bvh::int4 overlap(const box3f& box) const { return overlap(min, max, box); }
    void set(int lane, const box3f& box) {
        for (int axis = 0; axis < 3; ++axis) {
            min[axis][lane] = box.min[axis];
            max[axis][lane] = box.max[axis];
        }
    }
};

/// Calls leaf(first, count) for every leaf of the tree whose box overlaps this one.
template <class Leaf>
void search_overlaps(const bvh& tree, const box3f& box, Leaf&& leaf) {
    if (tree.empty()) return;
    const std::span<const bvh::node> nodes = tree.nodes();
    std::array<int, 256> stack;
    std::size_t top = 0;
    stack[top++] = 0;
    while (top > 0) {
        const bvh::node& n = nodes[stack[--top]];
        const bvh::int4 meets = four_boxes::overlap(n.min, n.max, box);
        for (int k = 0; k < 4; ++k) {
            if (!meets[k] || n.count[k] == 0) continue;
            if (n.count[k] > 0)
                leaf(n.first[k], n.count[k]);
            else
                stack[top++] = n.first[k];
        }
    }
}

}  // namespace ml
