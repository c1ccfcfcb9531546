/*
 * Improves a surface by swapping the diagonal of two neighbouring triangles, without moving a
 * point. First each triangle is rated in parallel, and the corners of bad ones are marked as
 * inner. Then a map of directed sides is built around those corners, and a stack of bad triangles
 * is worked off in one thread. A swap updates triangles, ratings and map together, and puts both
 * triangles back on the stack.
 */
#include "VexelCAD/library/volume/crease_edges.h"

#include <cmath>
#include <map>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::voxel {
namespace {

/// The triangles around bad ones, by their sides.
class neighbourhood {
public:
    using side = std::pair<long long, long long>;

    // Takes in each triangle with an inner corner, so all sides that end in an inner point are
    // known; others may be absent. The spans are not copied and must outlive this.
    neighbourhood(std::span<const triangle_ids> triangles, std::span<const unsigned char> inner)
        : m_triangles(triangles), m_inner(inner) {
        for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
            if (touches_inner(t)) add(t);
    }
    bool is_inner(long long point) const { return m_inner[point] != 0; }
    /// -1 where there is none, or several.
    int at(const side& s) const {
        const auto found = m_sides.find(s);
        return found == m_sides.end() ? -1 : found->second;
    }
    bool has(long long a, long long b) const { return m_sides.contains({a, b}) || m_sides.contains({b, a}); }
    void add(int t) {
        for (int k = 0; k < 3; ++k) {
            // Sides have a direction: a neighbour wound the same way runs along a shared side from
            // b to a. If two triangles claim the same direction, -1 makes both unfit for turning
            // there.
            const auto [entry, fresh] = m_sides.try_emplace({m_triangles[t][k], m_triangles[t][(k + 1) % 3]}, t);
            if (!fresh) entry->second = -1;
        }
    }
    void remove(int t) {
        for (int k = 0; k < 3; ++k) m_sides.erase({m_triangles[t][k], m_triangles[t][(k + 1) % 3]});
    }

private:
    bool touches_inner(int t) const {
        const auto& [a, b, c] = m_triangles[t];
        return m_inner[a] | m_inner[b] | m_inner[c];
    }

    std::span<const triangle_ids> m_triangles;
    std::span<const unsigned char> m_inner;
    std::map<side, int> m_sides;
};

}  // namespace

void turn_crease_edges(std::span<const vec3f> points, std::span<const vec3f> away, std::span<triangle_ids> triangles,
                       const rtree::triangles& mesh, float distance, float voxel, std::span<const unsigned char> held) {
    // How far the middle is off, in voxels. Triangles that stand up or lie upside down are worse, the larger ones most.
    const auto badness = [&](const triangle_ids& t) {
        const vec3f &a = points[t[0]], &b = points[t[1]], &c = points[t[2]], middle = (a + b + c) * (1 / 3.f);
        const auto nearest = mesh.closest(middle);
        const float off = std::abs(std::sqrt(nearest.distance2) - std::abs(distance)) / voxel;
        const vec3f normal = cross(b - a, c - a);
        const float upright = dot(normalized(normal), normalized(middle - nearest.point));
        // For a negative distance the surface lies inside the mesh and faces towards it, so the
        // sign changes. The length of the normal is twice the area, here in squares of a voxel.
        const float turned = distance < 0 ? -upright : upright, size = length(normal) / (voxel * voxel);
        // A triangle upside down with a size of 1 gets 2 * (0.2 + 4) = 8.4 on top, far more than
        // any small error in distance.
        return off + (turned < 0.3f ? (1 - turned) * (0.2f + 4 * size) : 0);
    };
    constexpr float Fine = 0.05f;
    std::vector<float> bad(triangles.size());
    std::vector<unsigned char> inner(points.size());
    alg::parallel_for(
        static_cast<long>(triangles.size()),
        [&](long i) {
            const auto& [a, b, c] = triangles[i];
            constexpr float Even = 0.98f;
            const float upright = dot(cross(points[b] - points[a], points[c] - points[a]), away[a]);
            // A shortcut past the costly search: where the directions at all three corners lie
            // within about 11 degrees, given unit vectors, and the triangle faces the right way,
            // there is no crease and its rating stays 0.
            if ((distance < 0 ? -upright : upright) > 0 && dot(away[a], away[b]) > Even &&
                dot(away[b], away[c]) > Even && dot(away[c], away[a]) > Even)
                return;
            bad[i] = badness(triangles[i]);
            if (bad[i] <= Fine) return;
            // Several threads may mark the same point. Relaxed order is enough, as the marks are
            // read after the loop has ended.
            for (const long long id : triangles[i]) std::atomic_ref(inner[id]).store(1, std::memory_order_relaxed);
        },
        256);
    neighbourhood near(triangles, inner);
    std::vector<int> next;
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
        if (bad[t] > Fine) next.push_back(t);

    // Swaps the side that starts at corner k of triangle t for the one between the two opposite
    // corners. Returns the neighbour's index, or -1 if nothing changed.
    const auto turn = [&](int t, int k) {
        const long long a = triangles[t][k], b = triangles[t][(k + 1) % 3], c = triangles[t][(k + 2) % 3];
        const int other = near.at({b, a});
        if (other < 0 || near.at({a, b}) != t) return -1;
        const triangle_ids& o = triangles[other];
        // The neighbour's corner off the shared side: with corners 4, 7 and 9 and the side 4 to 7,
        // 20 - 4 - 7 = 9.
        const long long d = o[0] + o[1] + o[2] - a - b;
        if (held[a] | held[b] | held[c] | held[d]) return -1;
        // The new side must not exist yet, or more than two triangles would meet there. The map
        // can tell this for sure if one of its ends is inner.
        if (c == d || !(near.is_inner(c) || near.is_inner(d)) || near.has(c, d)) return -1;
        // Both keep the winding: the outer sides b to c, c to a, a to d and d to b run as before.
        const triangle_ids first{c, d, b}, second{d, c, a};
        const float badFirst = badness(first), badSecond = badness(second);
        // Ratings of 0.3 and 0.1 must come down to 0.36 together. As t is above Fine, each turn
        // takes at least 0.005 off the total, so the loop below must end.
        if (badFirst + badSecond > 0.9f * (bad[t] + bad[other])) return -1;
        near.remove(t);
        near.remove(other);
        triangles[t] = first;
        triangles[other] = second;
        bad[t] = badFirst;
        bad[other] = badSecond;
        near.add(t);
        near.add(other);
        return other;
    };
    while (!next.empty()) {
        const int t = next.back();
        next.pop_back();
        for (int k = 0; k < 3 && bad[t] > Fine; ++k)
            if (const int other = turn(t, k); other >= 0) {
                next.push_back(other);
                next.push_back(t);
                // The corners of t have changed, so k no longer names the same side; t is on the
                // stack again.
                break;
            }
    }
}

}  // namespace ml::voxel
