/*
 * Tells whether triangles pass through each other and gathers such pairs from a mesh. The exact
 * orientation test decides in the end but is dear, so cheaper tests come first: the boxes, then
 * the corners' heights over the other's plane with a bound on rounding. find_crossings searches
 * one tree over the triangles before `first` and one over the rest, and hands each candidate to
 * triangles_cross. Contact alone never counts, which is why zero signs and shared corners get
 * their own treatment throughout.
 */
#include "VexelCAD/library/remesh/crossings.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "VexelCAD/library/exact/predicates.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/rtree.h"

namespace ml::csg {
namespace {

// The sign matters, not the size: pierces multiplies two results and compares others for equality.
int side(const vec3d& a, const vec3d& b, const vec3d& c, const vec3d& d) {
    for (int axis = 0; axis < 3; ++axis)  // flat parts are common, and dear to the exact test
        if (a[axis] == b[axis] && b[axis] == c[axis] && c[axis] == d[axis]) return 0;
    return exact::Orient3D(a.data(), b.data(), c.data(), d.data());
}

/// Whether an edge of `s` passes through the inside of `t`. `shared` is a corner of s that t has too, or -1.
bool pierces(const vec3d* s, const vec3d* t, int shared) {
    int sides[3];
    // The shared corner is in t's plane by definition, so it gets 0 without an exact test.
    for (int k = 0; k < 3; ++k) sides[k] = k == shared ? 0 : side(t[0], t[1], t[2], s[k]);
    for (int k = 0; k < 3; ++k) {
        const int next = (k + 1) % 3;
        // Negative only when the ends lie strictly on opposite sides. With sides 1, 0, -1 the
        // first two products are 0, and only the edge from corner 2 to corner 0 goes on.
        if (sides[k] * sides[next] >= 0) continue;
        // The edge's line runs through the inside of t when it passes all three of t's edges with
        // the same turn. A zero means that it meets the line of one of them, which is mere
        // contact.
        const int turn = side(s[k], s[next], t[0], t[1]);
        if (turn != 0 && side(s[k], s[next], t[1], t[2]) == turn && side(s[k], s[next], t[2], t[0]) == turn)
            return true;
    }
    return false;
}

/// Whether t lies on one side of s's plane, surely: most triangles whose boxes overlap do. A corner of both, or -1, is
/// in the plane.
bool is_aside(const vec3d* s, const vec3d* t, int shared) {
    const vec3d a = s[1] - s[0], b = s[2] - s[0];
    // The two halves of the cross product stay apart because rounding grows with their sizes, even
    // where their difference is tiny.
    const vec3d one(a.y * b.z, a.z * b.x, a.x * b.y), other(a.z * b.y, a.x * b.z, a.y * b.x), n = one - other;
    constexpr double Rounding = 1e-15;  // of the sum of all products' sizes
    int sides = 0;
    for (int k = 0; k < 3; ++k) {
        // The shared corner's height is zero but for rounding; it would count as doubt and spoil
        // the shortcut.
        if (k == shared) continue;
        const vec3d d = t[k] - s[0];
        const double size = std::abs(d.x) * (std::abs(one.x) + std::abs(other.x)) +
                            std::abs(d.y) * (std::abs(one.y) + std::abs(other.y)) +
                            std::abs(d.z) * (std::abs(one.z) + std::abs(other.z));
        const double height = dot(n, d), doubt = Rounding * size;
        // Bit 1 is above, bit 2 below, and doubt sets both. Above, above and doubt give 1 | 1 | 3
        // = 3, which leaves the pair to the exact test; a NaN height ends there too.
        sides |= height > doubt ? 1 : height < -doubt ? 2 : 3;
    }
    return sides != 3;
}

}  // namespace

bool triangles_cross(std::span<const vec3f> points, const triangle_ids& a, const triangle_ids& b) {
    const vec3f &p = points[a[0]], &q = points[a[1]], &r = points[a[2]];
    const vec3f &u = points[b[0]], &v = points[b[1]], &w = points[b[2]];
    for (int axis = 0; axis < 3; ++axis) {
        if (std::max(std::max(p[axis], q[axis]), r[axis]) < std::min(std::min(u[axis], v[axis]), w[axis])) return false;
        if (std::max(std::max(u[axis], v[axis]), w[axis]) < std::min(std::min(p[axis], q[axis]), r[axis])) return false;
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
    // Two shared points make neighbours along an edge, which can't pierce each other. With one,
    // each index goes with the triangle whose corners are measured: inB for t, inA for s.
    return shared < 2 && !is_aside(s, t, inB) && !is_aside(t, s, inA) && (pierces(s, t, inA) || pierces(t, s, inB));
}

// No point numbers tell of shared corners here, so all corners go through the sign test, and there
// is no box test before it.
bool triangles_cross(const std::array<vec3d, 3>& a, const std::array<vec3d, 3>& b) {
    return pierces(a.data(), b.data(), -1) || pierces(b.data(), a.data(), -1);
}

std::vector<std::pair<int, int>> find_crossings(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                                int first, const rtree::triangles* others, Job& job,
                                                std::span<const int> ids) {
    const rtree::triangles own(points, triangles.subspan(first));
    std::optional<rtree::triangles> made;
    // The optional outlives the search below, so `others` may point into it.
    if (!others && first > 0) others = &made.emplace(points, triangles.first(first));
    // Pairs are judged as they are met: flat surfaces that lie on each other have far too many to keep.
    const auto found = alg::parallel_collect<std::pair<int, int>>(
        own.size(),
        [&](long i, std::vector<std::pair<int, int>>& out) {
            if (job.IsCancelled()) return;
            const int a = static_cast<int>(i) + first;
            box3f room;
            for (const long long p : triangles[a]) room.add(points[p]);
            // Turns a tree's items into triangle numbers, through `names` or by adding `shift`,
            // and keeps those beyond `after`. With first = 100, item 7 of the own tree is triangle
            // 107.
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
            // Nothing is filtered here, so a tree passed in must hold only triangles before
            // `first`; others would be reported again by the own tree.
            if (others) look(*others, ids, 0, -1);
            // For a = 105 the pair (105, 107) is kept, and for a = 107 its mirror is dropped.
            look(own, {}, first, a);  // each pair once
        },
        64);
    return {found.begin(), found.end()};
}

}  // namespace ml::csg
