/*
 * Builds a tree over points and answers nearest, radius, box and pair queries. Points are sorted
 * along a curve and their coordinates stored in that order, so a place means the same in m_points
 * and in the tree's items(). Searches run on places and translate them to ids for the result.
 * Lists are sorted before they are returned, as the walk goes by position in space.
 */
#include <algorithm>

#include "VexelCAD/library/ml/float4.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::rtree {
namespace {

std::vector<int> Sorted(std::vector<int> ids) {
    std::sort(ids.begin(), ids.end());
    return ids;
}

}  // namespace

points::points(std::span<const vec3f> coordinates) : m_size(static_cast<int>(coordinates.size())) {
    const box3f bounds = alg::parallel_reduce(
        m_size, box3f(),
        [&](long begin, long end, box3f box) {
            for (long i = begin; i < end; ++i) box.add(coordinates[i]);
            return box;
        },
        [](box3f a, const box3f& b) { return a.add(b), a; });
    curve_order order(m_size, bounds);
    alg::parallel_for(m_size, [&](long i) { order.put(static_cast<int>(i), coordinates[i]); });
    order.sort();
    m_tree = bvh(order);
    m_points.resize(m_tree.items().size());
    buffer<box3f> boxes(m_points.size() / bvh::LeafSize);
    alg::parallel_for(static_cast<long>(boxes.size()), [&](long leaf) {
        box3f box;
        // Unused places at the end are filled too, with the point of the repeated id, which leaves
        // the box unchanged.
        for (long i = leaf * bvh::LeafSize; i < (leaf + 1) * bvh::LeafSize; ++i)
            box.add(m_points[i] = coordinates[m_tree.items()[i]]);
        boxes[leaf] = box;
    });
    m_tree.fit(boxes);
}

closest_vertex points::closest(const vec3f& query, float limit2) const {
    // `id` holds a place during the search and becomes a real id after it. Without a nearer point
    // the result keeps -1 and limit2.
    closest_vertex best{-1, limit2};
    m_tree.search_nearest(limit2, box_distances{query}, [&](int first, int count) {
        for (int i = first; i < first + count; ++i)
            if (const float d = ml::distance2(query, m_points[i]); d < best.distance2) best = {i, d};
        return best.distance2;
    });
    if (best) best.id = m_tree.items()[best.id];
    return best;
}

std::vector<int> points::within(const vec3f& query, float radius) const {
    std::vector<int> ids;
    const float radius2 = radius * radius;
    m_tree.search_nearest(radius2, box_distances{query}, [&](int first, int count) {
        for (int i = first; i < first + count; ++i)
            if (ml::distance2(query, m_points[i]) <= radius2) ids.push_back(m_tree.items()[i]);
        return radius2;
    });
    return Sorted(std::move(ids));
}

std::vector<int> points::within(const box3f& box) const {
    std::vector<int> ids;
    m_tree.search([&](const box3f& b) { return b.overlaps(box); },
                  [&](int first, int count) {
                      // A point is tested as a box whose two corners coincide.
                      for (int i = first; i < first + count; ++i)
                          if (box.overlaps({m_points[i], m_points[i]})) ids.push_back(m_tree.items()[i]);
                  });
    return Sorted(std::move(ids));
}

id_pairs points::close_pairs(float radius) const {
    const float radius2 = radius * radius;
    // Place by place, so that neighbours in space follow each other.
    auto found =
        alg::parallel_collect<std::pair<int, int>>(static_cast<long>(m_points.size()), [&](long i, id_pairs& out) {
            const vec3f& q = m_points[i];
            const int id = m_tree.items()[i];
            if (i % bvh::LeafSize != 0 && m_tree.items()[i - 1] == id) return;  // an unused place
            m_tree.search_nearest(radius2, box_distances{q}, [&](int first, int count) {
                // Both points of a pair search, but only the one with the smaller id reports: 3
                // finds 8 and keeps the pair, 8 finds 3 and drops it. The same test drops the
                // point itself.
                for (int k = first; k < first + count; ++k)
                    if (const int other = m_tree.items()[k]; other > id && ml::distance2(q, m_points[k]) <= radius2)
                        out.emplace_back(id, other);
                return radius2;
            });
        });
    // No pair occurs twice, so the order is complete without a tie-break.
    alg::parallel_sort(found.begin(), found.end());
    return {found.begin(), found.end()};
}

}  // namespace ml::rtree
