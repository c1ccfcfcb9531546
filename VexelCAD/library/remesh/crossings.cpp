#include "VexelCAD/library/remesh/crossings.h"

#include <algorithm>
#include <optional>

#include "VexelCAD/library/exact/predicates.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::csg {
namespace {

int side(const vec3d& a, const vec3d& b, const vec3d& c, const vec3d& d) {
    for (int axis = 0; axis < 3; ++axis)  // flat parts are common, and dear to the exact test
        if (a[axis] == b[axis] && b[axis] == c[axis] && c[axis] == d[axis]) return 0;
    return exact::Orient3D(a.data(), b.data(), c.data(), d.data());
}

/// Whether an edge of `s` passes through the inside of `t`. `shared` is a corner of s that t has too, or -1.
bool pierces(const vec3d* s, const vec3d* t, int shared) {
    int sides[3];
    for (int k = 0; k < 3; ++k) sides[k] = k == shared ? 0 : side(t[0], t[1], t[2], s[k]);
    for (int k = 0; k < 3; ++k) {
        const int next = (k + 1) % 3;
        if (sides[k] * sides[next] >= 0) continue;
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
    return shared < 2 && (pierces(s, t, inA) || pierces(t, s, inB));
}

bool triangles_cross(const std::array<vec3d, 3>& a, const std::array<vec3d, 3>& b) {
    return pierces(a.data(), b.data(), -1) || pierces(b.data(), a.data(), -1);
}

std::vector<std::pair<int, int>> find_crossings(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                                int first, const rtree::triangles* others, Job& job,
                                                std::span<const int> ids) {
    const rtree::triangles own(points, triangles.subspan(first));
    std::optional<rtree::triangles> made;
    if (!others && first > 0) others = &made.emplace(points, triangles.first(first));
    // Pairs are judged as they are met: flat surfaces that lie on each other have far too many to keep.
    const auto found = alg::parallel_collect<std::pair<int, int>>(
        own.size(),
        [&](long i, std::vector<std::pair<int, int>>& out) {
            if (job.IsCancelled()) return;
            const int a = static_cast<int>(i) + first;
            box3f room;
            for (const long long p : triangles[a]) room.add(points[p]);
            const auto look = [&](const rtree::triangles& tree, std::span<const int> names, int shift, int after) {
                const std::span<const int> items = tree.tree().items();
                tree.tree().search([&](const box3f& b) { return b.overlaps(room); },
                                   [&](int place, int count) {
                                       for (int k = place; k < place + count; ++k)
                                           if (const int b = names.empty() ? items[k] + shift : names[items[k]];
                                               b > after && triangles_cross(points, triangles[a], triangles[b]))
                                               out.emplace_back(a, b);
                                   });
            };
            if (others) look(*others, ids, 0, -1);
            look(own, {}, first, a);  // each pair once
        },
        64);
    return {found.begin(), found.end()};
}

}  // namespace ml::csg
