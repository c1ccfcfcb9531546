#include <algorithm>

#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/ml/sort.h"
#include "VexelCAD/library/ml/triangle_distance.h"

namespace ml::rtree {

id_pairs triangles::close_boxes(const triangles& other, float distance) const {
    auto found = alg::parallel_collect<std::pair<int, int>>(
        size(),
        [&](long i, id_pairs& out) {
            const auto& [a, b, c] = m_corners[i];
            box3f box;
            box.add(a);
            box.add(b);
            box.add(c);
            box.grow(distance);
            for (const int k : other.overlapping(box)) out.emplace_back(m_tree.items()[i], k);
        },
        512);
    alg::parallel_sort(found.begin(), found.end());
    return {found.begin(), found.end()};
}

id_pairs triangles::close_pairs(const triangles& other, float distance) const {
    const id_pairs candidates = close_boxes(other, distance);
    std::vector<int> ours(size()), theirs(other.size());
    for (int i = 0; i < size(); ++i) ours[m_tree.items()[i]] = i;
    for (int i = 0; i < other.size(); ++i) theirs[other.m_tree.items()[i]] = i;
    const double limit2 = static_cast<double>(distance) * distance;
    const auto close = alg::parallel_transform_if<std::pair<int, int>>(
        static_cast<long>(candidates.size()),
        [&](long i) {
            const auto& a = m_corners[ours[candidates[i].first]];
            const auto& b = other.m_corners[theirs[candidates[i].second]];
            return geom::triangle_distance2({vec3d(a.a), vec3d(a.b), vec3d(a.c)},
                                            {vec3d(b.a), vec3d(b.b), vec3d(b.c)}) <= limit2;
        },
        [&](long i) { return candidates[i]; });
    return {close.begin(), close.end()};
}

}  // namespace ml::rtree
