/*
 * Builds the trees over triangles and segments, and answers point and box queries on triangles. A
 * build sorts centres along a curve, makes the tree from that order, then stores coordinates by
 * place in the tree. fit must run after the tree exists, because it reads the order from it.
 * Queries work with places and turn them into ids through items() before they return.
 */
#include "VexelCAD/library/ml/rtree.h"

#include <algorithm>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree_leaf.h"

namespace ml::rtree {

// Defaulted here because the header only declares leaf; destroying or moving the buffer of leaves
// may need the complete type, which rtree_leaf.h supplies.
triangles::triangles() = default;
triangles::~triangles() = default;
triangles::triangles(triangles&&) noexcept = default;
triangles& triangles::operator=(triangles&&) noexcept = default;

namespace {

box3f BoundsOf(std::span<const vec3f> points) {
    return alg::parallel_reduce(
        static_cast<long>(points.size()), box3f(),
        [&](long begin, long end, box3f box) {
            for (long i = begin; i < end; ++i) box.add(points[i]);
            return box;
        },
        [](box3f a, const box3f& b) { return a.add(b), a; });
}

}  // namespace

triangles::triangles(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners)
    : m_size(static_cast<int>(corners.size())) {
    curve_order order(m_size, BoundsOf(coordinates));
    alg::parallel_for(m_size, [&](long i) {
        const auto [a, b, c] = corners[i];
        order.put(static_cast<int>(i), (coordinates[a] + coordinates[b] + coordinates[c]) * (1 / 3.f));
    });
    order.sort();
    m_tree = bvh(order);
    fit(coordinates, corners);
}

// Serves a new tree and a copied one alike: the coordinates are read afresh, the order stays.
// Unused places at a leaf's end repeat an id, so all lanes hold real corners and the box doesn't
// change.
void triangles::fit(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners) {
    m_leaves.resize(m_tree.items().size() / bvh::LeafSize);
    buffer<box3f> boxes(m_leaves.size());
    alg::parallel_for(
        static_cast<long>(m_leaves.size()),
        [&](long i) {
            // Rows follow the members of leaf, x, y and z of a, then b, then c, because the block
            // is copied over it whole. The y of corner 1 goes to row 3 * 1 + 1 = 4.
            float values[9][bvh::LeafSize];
            box3f box;
            for (int lane = 0; lane < bvh::LeafSize; ++lane)
                for (int corner = 0; corner < 3; ++corner) {
                    const vec3f p = coordinates[corners[m_tree.items()[bvh::LeafSize * i + lane]][corner]];
                    values[3 * corner][lane] = p.x;
                    values[3 * corner + 1][lane] = p.y;
                    values[3 * corner + 2][lane] = p.z;
                    box.add(p);
                }
            static_assert(sizeof(leaf) == sizeof values);
            std::memcpy(&m_leaves[i], values, sizeof values);
            boxes[i] = box;
        },
        512);
    m_tree.fit(boxes);
}

// `corners` must list the same triangles in the same order as at the build, since the copied tree
// refers to them by position.
triangles triangles::moved(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners) const {
    triangles result;
    result.m_tree = m_tree;
    result.m_size = m_size;
    result.fit(coordinates, corners);
    return result;
}

closest_point triangles::closest(const vec3f& query, float limit2) const {
    float best = limit2;
    int place = -1;
    // Returning the best distance so far lets the search skip boxes beyond it. The count is
    // ignored: a repeated triangle has an equal distance and can't pass the strict comparison.
    m_tree.search_nearest(limit2, box_distances{query}, [&](int first, int) {
        const float4 d = m_leaves[first / bvh::LeafSize].distances2(query);
        for (int lane = 0; lane < bvh::LeafSize; ++lane)
            if (d[lane] < best) {
                best = d[lane];
                place = first + lane;
            }
        return best;
    });
    if (place < 0) return {-1, {}, limit2};
    const auto [a, b, c] = at(place);
    const vec3d q(query);
    const auto near = geom::closest_point_on_triangle(q, vec3d(a), vec3d(b), vec3d(c));
    return {m_tree.items()[place], vec3f(near.point), static_cast<float>(ml::distance2(q, near.point)), near.where};
}

std::vector<int> triangles::within(const vec3f& query, float radius) const {
    std::vector<int> ids;
    const float radius2 = radius * radius;
    // The limit stays fixed because all matches are wanted, and `count` keeps repeated places from
    // being reported twice.
    m_tree.search_nearest(radius2, box_distances{query}, [&](int first, int count) {
        const float4 d = m_leaves[first / bvh::LeafSize].distances2(query);
        for (int lane = 0; lane < count; ++lane)
            if (d[lane] <= radius2) ids.push_back(m_tree.items()[first + lane]);
        return radius2;
    });
    std::sort(ids.begin(), ids.end());
    return ids;
}

std::vector<int> triangles::overlapping(const box3f& box) const {
    std::vector<int> ids;
    m_tree.search([&](const box3f& b) { return b.overlaps(box); },
                  [&](int first, int count) {
                      for (int i = first; i < first + count; ++i)
                          if (box_at(i).overlaps(box)) ids.push_back(m_tree.items()[i]);
                  });
    std::sort(ids.begin(), ids.end());
    return ids;
}

segments::segments(std::span<const vec3f> coordinates, std::span<const std::array<int, 2>> ends) {
    const int count = static_cast<int>(ends.size());
    curve_order order(count, BoundsOf(coordinates));
    for (int i = 0; i < count; ++i) order.put(i, (coordinates[ends[i][0]] + coordinates[ends[i][1]]) * 0.5f);
    order.sort();
    m_tree = bvh(order);
    std::vector<box3f> boxes(m_tree.items().size() / bvh::LeafSize);
    for (const int i : m_tree.items()) {
        const auto [a, b] = ends[i];
        m_ends.push_back({coordinates[a], coordinates[b]});
        // m_ends has just grown, so the current place is size - 1: after the sixth entry, with
        // leaves of 4, (6 - 1) / 4 = 1, the second leaf.
        for (const vec3f& p : m_ends.back()) boxes[(m_ends.size() - 1) / bvh::LeafSize].add(p);
    }
    m_tree.fit(boxes);
}

}  // namespace ml::rtree
