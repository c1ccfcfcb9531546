#include "VexelCAD/library/ml/rtree.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/sort.h"

namespace ml::rtree {
namespace {

using float4 = bvh::float4;

/// Squared distances from a point to the four boxes of a node.
struct box_distances {
    vec3f q;
    float4 operator()(const bvh::node& n) const {
        float4 sum{};
        for (int axis = 0; axis < 3; ++axis) {
            const float at = q[axis];
            const float4 below = n.min[axis] - at, above = at - n.max[axis];
            float4 gap = below > above ? below : above;
            gap = gap > 0 ? gap : float4{};
            sum += gap * gap;
        }
        return sum;
    }
};

float BoxDistance2(const vec3f& q, const box3f& box) {
    float sum = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const float gap = std::max({0.f, box.min[axis] - q[axis], q[axis] - box.max[axis]});
        sum += gap * gap;
    }
    return sum;
}

std::vector<int> Sorted(std::vector<int> ids) {
    std::sort(ids.begin(), ids.end());
    return ids;
}

}  // namespace

points::points(std::span<const vec3f> coordinates) {
    std::vector<box3f> boxes(coordinates.size());
    alg::parallel_for(static_cast<long>(boxes.size()), [&](long i) { boxes[i] = {coordinates[i], coordinates[i]}; });
    m_tree = bvh(boxes);
    m_points.resize(coordinates.size());
    alg::parallel_for(static_cast<long>(boxes.size()), [&](long i) { m_points[i] = coordinates[m_tree.items()[i]]; });
}

closest_vertex points::closest(const vec3f& query, float limit2) const {
    closest_vertex best{-1, limit2};
    m_tree.search_nearest(limit2, box_distances{query}, [&](int first, int count) {
        for (int i = first; i < first + count; ++i)
            if (const float d = ml::distance2(query, m_points[i]); d < best.distance2) best = {i, d};
        return best.distance2;
    });
    if (best.id >= 0) best.id = m_tree.items()[best.id];
    return best;
}

std::vector<int> points::within(const vec3f& query, float radius) const {
    std::vector<int> ids;
    const float radius2 = radius * radius;
    m_tree.search([&](const box3f& box) { return BoxDistance2(query, box) <= radius2; },
                  [&](int first, int count) {
                      for (int i = first; i < first + count; ++i)
                          if (ml::distance2(query, m_points[i]) <= radius2) ids.push_back(m_tree.items()[i]);
                  });
    return Sorted(std::move(ids));
}

std::vector<int> points::within(const box3f& box) const {
    std::vector<int> ids;
    m_tree.search([&](const box3f& b) { return b.overlaps(box); },
                  [&](int first, int count) {
                      for (int i = first; i < first + count; ++i)
                          if (box.overlaps({m_points[i], m_points[i]})) ids.push_back(m_tree.items()[i]);
                  });
    return Sorted(std::move(ids));
}

id_pairs points::close_pairs(float radius) const {
    const float radius2 = radius * radius;
    auto found = alg::parallel_collect<std::pair<int, int>>(size(), [&](long i, id_pairs& out) {
        const vec3f& q = m_points[i];
        const int id = m_tree.items()[i];
        m_tree.search([&](const box3f& box) { return BoxDistance2(q, box) <= radius2; },
                      [&](int first, int count) {
                          for (int k = first; k < first + count; ++k)
                              if (const int other = m_tree.items()[k];
                                  other > id && ml::distance2(q, m_points[k]) <= radius2)
                                  out.emplace_back(id, other);
                      });
    });
    alg::parallel_sort(found.begin(), found.end());
    return {found.begin(), found.end()};
}

triangles::triangles(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners) {
    std::vector<box3f> boxes(corners.size());
    alg::parallel_for(static_cast<long>(boxes.size()), [&](long i) {
        for (const long long p : corners[i]) boxes[i].add(coordinates[p]);
    });
    m_tree = bvh(boxes);
    read_corners(coordinates, corners);
}

void triangles::read_corners(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners) {
    m_corners.resize(corners.size());
    alg::parallel_for(static_cast<long>(corners.size()), [&](long i) {
        const auto [a, b, c] = corners[m_tree.items()[i]];
        m_corners[i] = {coordinates[a], coordinates[b], coordinates[c]};
    });
}

triangles triangles::moved(std::span<const vec3f> coordinates, std::span<const triangle_ids> corners) const {
    triangles result;
    result.m_tree = m_tree;
    result.read_corners(coordinates, corners);
    std::vector<box3f> boxes(corners.size());
    alg::parallel_for(static_cast<long>(boxes.size()), [&](long i) {
        const auto& [a, b, c] = result.m_corners[i];
        boxes[i].add(a);
        boxes[i].add(b);
        boxes[i].add(c);
    });
    result.m_tree.refit(boxes);
    return result;
}

closest_point triangles::closest(const vec3f& query, float limit2) const {
    closest_point best{-1, {}, limit2};
    m_tree.search_nearest(limit2, box_distances{query}, [&](int first, int count) {
        for (int i = first; i < first + count; ++i) {
            const auto& [a, b, c] = m_corners[i];
            const auto near = geom::closest_point_on_triangle(query, a, b, c);
            if (const float d = ml::distance2(query, near.point); d < best.distance2)
                best = {i, near.point, d, near.where};
        }
        return best.distance2;
    });
    if (best.id >= 0) best.id = m_tree.items()[best.id];
    return best;
}

std::vector<int> triangles::within(const vec3f& query, float radius) const {
    std::vector<int> ids;
    const float radius2 = radius * radius;
    m_tree.search([&](const box3f& box) { return BoxDistance2(query, box) <= radius2; },
                  [&](int first, int count) {
                      for (int i = first; i < first + count; ++i) {
                          const auto& [a, b, c] = m_corners[i];
                          const auto near = geom::closest_point_on_triangle(query, a, b, c);
                          if (ml::distance2(query, near.point) <= radius2) ids.push_back(m_tree.items()[i]);
                      }
                  });
    return Sorted(std::move(ids));
}

std::vector<int> triangles::overlapping(const box3f& box) const {
    std::vector<int> ids;
    m_tree.search([&](const box3f& b) { return b.overlaps(box); },
                  [&](int first, int count) {
                      for (int i = first; i < first + count; ++i) {
                          const auto& [a, b, c] = m_corners[i];
                          box3f own;
                          own.add(a);
                          own.add(b);
                          own.add(c);
                          if (own.overlaps(box)) ids.push_back(m_tree.items()[i]);
                      }
                  });
    return Sorted(std::move(ids));
}

segments::segments(std::span<const vec3f> coordinates, std::span<const std::array<int, 2>> ends) {
    std::vector<box3f> boxes(ends.size());
    for (std::size_t i = 0; i < ends.size(); ++i)
        for (const int p : ends[i]) boxes[i].add(coordinates[p]);
    m_tree = bvh(boxes);
    m_ends.reserve(ends.size());
    for (const int i : m_tree.items()) m_ends.push_back({coordinates[ends[i][0]], coordinates[ends[i][1]]});
}

}  // namespace ml::rtree
