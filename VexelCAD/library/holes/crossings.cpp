/*
 * Finds pairs of triangles that pass through each other, by the signs of exact orientation tests.
 * find_crossings takes candidates from r-trees, triangles_cross sorts out the cheap cases, and
 * pierces decides. Mere contact doesn't count as a crossing.
 */
#include "VexelCAD/library/holes/crossings.h"

#include <algorithm>

#include "VexelCAD/library/exact/predicates.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::holes {
namespace {

int side(const vec3d& a, const vec3d& b, const vec3d& c, const vec3d& d) {
    return exact::Orient3D(a.data(), b.data(), c.data(), d.data());
}

/// Whether an edge of `s` passes through the inside of `t`. `shared` is a corner of s that t has too, or -1.
bool pierces(const vec3d* s, const vec3d* t, int shared) {
    int sides[3];
    // A shared corner lies in the plane of t; setting 0 keeps its two edges out of the test below.
    for (int k = 0; k < 3; ++k) sides[k] = k == shared ? 0 : side(t[0], t[1], t[2], s[k]);
    for (int k = 0; k < 3; ++k) {
        const int next = (k + 1) % 3;
        if (sides[k] * sides[next] >= 0) continue;
        // The edge passes through the inside only if it has the same turn against all three sides
        // of t; 0 means it meets the line of a side.
        const int turn = side(s[k], s[next], t[0], t[1]);
        if (turn != 0 && side(s[k], s[next], t[1], t[2]) == turn && side(s[k], s[next], t[2], t[0]) == turn)
            return true;
    }
    return false;
}

}  // namespace

bool triangles_cross(std::span<const vec3f> points, const triangle_ids& a, const triangle_ids& b) {
    for (int axis = 0; axis < 3; ++axis) {
        const auto range = [&](const triangle_ids& t) {
            return std::minmax({points[t[0]][axis], points[t[1]][axis], points[t[2]][axis]});
        };
        const auto [lowA, highA] = range(a);
        const auto [lowB, highB] = range(b);
        if (highA < lowB || highB < lowA) return false;
    }
    vec3d s[3], t[3];
    int shared = 0, inA = -1, inB = -1;
    for (int k = 0; k < 3; ++k) {
        s[k] = vec3d(points[a[k]]);
        t[k] = vec3d(points[b[k]]);
        for (int l = 0; l < 3; ++l)
            if (a[k] == b[l]) {
                ++shared;
                inA = k;
                inB = l;
            }
    }
    // Both directions are needed: a thin triangle may pass through the middle of a large one whose
    // own edges hit nothing.
    return shared < 2 && (pierces(s, t, inA) || pierces(t, s, inB));
}

std::vector<std::pair<int, int>> find_crossings(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                                int first, const rtree::triangles* others) {
    const rtree::triangles own(points, triangles.subspan(first));
    std::vector<std::pair<int, int>> found;
    const auto test = [&](const rtree::id_pairs& near, int shift, bool same) {
        // Threads can write neighbouring chars at once, unlike the packed bits of vector<bool>.
        std::vector<char> cross(near.size(), 0);
        alg::parallel_for(
            static_cast<long>(near.size()),
            [&](long i) {
                const auto [a, b] = near[i];
                if (same && b <= a) return;  // both orders come
                cross[i] = triangles_cross(points, triangles[a + first], triangles[b + shift]);
            },
            256);
        for (std::size_t i = 0; i < near.size(); ++i)
            if (cross[i]) found.emplace_back(near[i].first + first, near[i].second + shift);
    };
    // Triangles before first aren't tested among each other. The ids of a given tree are used
    // without a shift, so it must number them as triangles does.
    if (others)
        test(own.close_boxes(*others, 0), 0, false);
    else if (first > 0)
        test(own.close_boxes(rtree::triangles(points, triangles.first(first)), 0), 0, false);
    test(own.close_boxes(own, 0), first, true);
    return found;
}

}  // namespace ml::holes
