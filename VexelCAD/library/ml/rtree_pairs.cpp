/*
 * Finds pairs of near triangles between two trees. Each used place of this tree searches the other
 * with its triangle's box grown by the distance, and what passes the box test goes to an accept
 * function: close_boxes takes all, close_pairs measures the triangles. The pairs are sorted at the
 * end, since they are gathered by place in the tree.
 */
#include <algorithm>

#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/rtree_leaf.h"
#include "VexelCAD/library/ml/sort.h"
#include "VexelCAD/library/ml/triangle_distance.h"

namespace ml::rtree {

namespace {

id_pairs Ordered(buffer<std::pair<int, int>> pairs) {
    alg::parallel_sort(pairs.begin(), pairs.end());
    return {pairs.begin(), pairs.end()};
}

}  // namespace

template <class Accept>
id_pairs triangles::pairs(const triangles& other, float distance, Accept&& accept) const {
    return Ordered(alg::parallel_collect<std::pair<int, int>>(
        static_cast<long>(m_tree.items().size()),
        [&](long i, id_pairs& out) {
            const int place = static_cast<int>(i);
            // Leaves are filled up by repeating an id: of 7, 9, 9, 9 the last two places are
            // skipped. A leaf's first place counts as used, and has no earlier one in its leaf to
            // compare with.
            if (place % bvh::LeafSize != 0 && m_tree.items()[place - 1] == m_tree.items()[place]) return;  // unused
            const corners_type ours = at(place);
            box3f box = box_at(place);
            box.grow(distance);
            other.m_tree.search([&](const box3f& b) { return b.overlaps(box); },
                                [&](int first, int count) {
                                    for (int i = first; i < first + count; ++i)
                                        if (other.box_at(i).overlaps(box) && accept(ours, other.at(i)))
                                            out.emplace_back(m_tree.items()[place], other.m_tree.items()[i]);
                                });
        },
        512));
}

id_pairs triangles::close_boxes(const triangles& other, float distance) const {
    return pairs(other, distance, [](const corners_type&, const corners_type&) { return true; });
}

id_pairs triangles::close_pairs(const triangles& other, float distance) const {
    // Squared in double precision. A distance of 0 gives 0, and <= then keeps triangles that
    // touch.
    const double limit2 = static_cast<double>(distance) * distance;
    return pairs(other, distance, [&](const corners_type& p, const corners_type& q) {
        return geom::triangle_distance2({vec3d(p.a), vec3d(p.b), vec3d(p.c)}, {vec3d(q.a), vec3d(q.b), vec3d(q.c)}) <=
               limit2;
    });
}

}  // namespace ml::rtree
