/*
 * Repairs triangle lists whose edges don't pair up, by sewing coincident borders and by removing
 * doubled or protruding triangles. Both repairs start with find_odd, which cheaply marks the few
 * suspicious points, and find_sides, which sorts only the edges between those into border and
 * branching ones. sew_cracks merges ids or divides triangles and checks the outcome by counting
 * such edges again; drop_fins marks triangles and copies the rest. Points are only read, and an
 * empty result means that the caller's triangles stay as they are.
 */
#include "VexelCAD/library/remesh/borders.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <map>

#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/ml/topology.h"

namespace ml {
namespace {

/// A triangle's edge, from its corner k to the next one.
struct side {
    // The order of the fields matters: the default comparison looks at the two ends first, so
    // sorting puts all triangles at one edge next to each other.
    long long low, high;
    int triangle, k;
    friend auto operator<=>(const side&, const side&) = default;
};

struct sides {
    std::vector<side> border;     ///< those without a neighbour
    std::vector<side> branching;  ///< those that three or more triangles share
};

/// The points with an edge that an odd number of triangles share. Few have one, and the rest needs no sorting.
std::vector<char> find_odd(std::size_t points, std::span<const triangle_ids> triangles) {
    // Spreads the bits of an id, so that different ids are most unlikely to cancel out in the
    // sums. The 1 is added because id 0 would otherwise give 0 and leave no trace.
    const auto mix = [](long long id) {
        const auto x = static_cast<std::uint64_t>(id + 1) * 0x9E3779B97F4A7C15;
        return (x ^ x >> 29) * 0xBF58476D1CE4E5B9;
    };
    std::vector<std::uint64_t> sums(points);
    for (const auto& [a, b, c] : triangles) {
        // Each point gathers the other ends of its edges, and two equal values cancel. Around
        // point 5, triangles (5,1,2), (5,2,3) and (5,3,1) give 1, 2, 2, 3, 3, 1 and leave 0;
        // without the last, 1 and 3 remain and the point is odd.
        sums[a] ^= mix(b) ^ mix(c);
        sums[b] ^= mix(c) ^ mix(a);
        sums[c] ^= mix(a) ^ mix(b);
    }
    std::vector<char> odd(points);
    std::ranges::transform(sums, odd.begin(), [](std::uint64_t sum) { return sum != 0; });
    return odd;
}

/// Among the marked points.
sides find_sides(const std::vector<char>& marked, std::span<const triangle_ids> triangles) {
    std::vector<side> all;
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t)
        for (int k = 0; k < 3; ++k) {
            // With the smaller id first, the two directions in which neighbours run along an edge
            // compare equal. The triangle and corner say where it came from.
            const auto [low, high] = std::minmax(triangles[t][k], triangles[t][(k + 1) % 3]);
            if (marked[low] && marked[high]) all.push_back({low, high, t, k});
        }
    std::ranges::sort(all);
    sides found;
    for (std::size_t i = 0, end; i < all.size(); i = end) {
        // `end` stops behind the last triangle at the same edge. One makes a border, two are
        // ordinary and skipped, and of three or more all are kept.
        for (end = i + 1; end < all.size() && all[end].low == all[i].low && all[end].high == all[i].high;) ++end;
        if (end - i == 1) found.border.push_back(all[i]);
        if (end - i > 2) found.branching.insert(found.branching.end(), &all[i], &all[i] + (end - i));
    }
    return found;
}

using on_side = std::vector<long long>;

/// Divides a triangle at points on its sides, in their order around it.
void divide(const triangle_ids& t, const std::array<on_side, 3>& on, std::vector<triangle_ids>& out) {
    const auto some = std::ranges::find_if(on, [](const on_side& points) { return !points.empty(); });
    if (some == on.end()) {
        out.push_back(t);
        return;
    }
    const std::size_t k = static_cast<std::size_t>(some - on.begin());
    const long long a = t[k], b = t[(k + 1) % 3], tip = t[(k + 2) % 3];
    long long last = a;
    for (std::size_t i = 0; i <= some->size(); ++i) {
        const long long next = i < some->size() ? (*some)[i] : b;
        // The outermost pieces have the other two sides.
        divide({last, next, tip},
               {on_side(), i == some->size() ? on[(k + 1) % 3] : on_side(), i == 0 ? on[(k + 2) % 3] : on_side()}, out);
        last = next;
    }
}

}  // namespace

std::vector<triangle_ids> sew_cracks(std::span<const vec3f> points, std::span<const triangle_ids> triangles) {
    constexpr float Hairline = 0.01f, Share = 0.1f;  // mm, and of the shortest edge there
    const std::vector<char> odd = find_odd(points.size(), triangles);
    const sides before = find_sides(odd, triangles);
    std::vector<triangle_ids> ends;
    std::map<long long, float> reach;
    for (const side& s : before.border) {
        // An edge is entered as a triangle with two equal corners, so that the triangle tree can
        // search it. Its place in `ends` is its place in before.border, which the lookup below
        // relies on.
        ends.push_back({s.low, s.high, s.high});
        for (const long long p : {s.low, s.high}) {
            float& r = reach.try_emplace(p, Hairline).first->second;
            // The smallest value over all border edges at the point: a shortest edge of 0.05 mm
            // gives 0.005 mm, one of 2 mm leaves 0.01 mm. Short edges thus can't be merged away by
            // a fixed tolerance.
            r = std::min(r, Share * distance(points[s.low], points[s.high]));
        }
    }
    const rtree::triangles tree(points, ends);
    graph::detail::disjoint_sets same(static_cast<int>(points.size()));
    std::map<int, std::array<on_side, 3>> divided;
    bool found = false;
    for (const auto& [p, r] : reach)
        for (const int i : tree.within(points[p], r)) {
            const side& s = before.border[i];
            // A point lies on its own edges, which says nothing about a crack.
            if (p == s.low || p == s.high) continue;
            found = true;
            // The ends are tried first. A point that close to one is the same point, and dividing
            // the edge there would leave a sliver.
            if (distance(points[p], points[s.low]) <= r)
                same.unite(static_cast<int>(p), static_cast<int>(s.low));
            else if (distance(points[p], points[s.high]) <= r)
                same.unite(static_cast<int>(p), static_cast<int>(s.high));
            else
                divided[s.triangle][s.k].push_back(p);
        }
    if (!found) return {};

    const auto one = [&](long long p) { return static_cast<long long>(same.root(static_cast<int>(p))); };
    std::vector<triangle_ids> sewn;
    for (int t = 0; t < static_cast<int>(triangles.size()); ++t) {
        const triangle_ids now{one(triangles[t][0]), one(triangles[t][1]), one(triangles[t][2])};
        // Merging can turn two corners into one, and the triangle then has no area.
        if (now[0] == now[1] || now[1] == now[2] || now[2] == now[0]) continue;
        const auto it = divided.find(t);
        if (it == divided.end()) {
            sewn.push_back(now);
            continue;
        }
        for (int k = 0; k < 3; ++k) {
            on_side& on = it->second[k];
            // Only now are all merges known, so the ids are replaced here and not when they were
            // stored. Equal ids have equal distances and end up adjacent, as unique needs; the
            // sorting also gives the order that divide expects. Corners of the triangle itself are
            // taken out, as they would make empty pieces.
            for (long long& p : on) p = one(p);
            const vec3f& from = points[now[k]];
            std::ranges::sort(on, {}, [&](long long p) { return std::pair(distance(points[p], from), p); });
            on.erase(std::ranges::unique(on).begin(), on.end());
            std::erase_if(on, [&](long long p) { return std::ranges::count(now, p) > 0; });
        }
        divide(now, it->second, sewn);
    }
    // The old marks still serve, because the points that merge or divide a side are ends of border
    // edges and so marked. The result is kept only if fewer borders remain and no more edges
    // branch.
    const sides after = find_sides(odd, sewn);
    // Where more than two surfaces end together nobody knows which belong to each other.
    if (after.branching.size() > before.branching.size() || after.border.size() >= before.border.size()) return {};
    return sewn;
}

namespace {

/// Marks triangles that are there already, facing the same way.
bool drop_doubles(const sides& found, std::span<const triangle_ids> triangles, std::vector<char>& dropped) {
    std::map<triangle_ids, int> first;
    bool any = false;
    for (const side& s : found.branching) {
        triangle_ids t = triangles[s.triangle];
        // Turning the smallest id to the front keeps the direction: (7,3,5) and (5,7,3) both
        // become (3,5,7), while the reverse, (3,7,5), stays different. The first triangle met is
        // kept, and meeting it again at another edge doesn't drop it.
        std::ranges::rotate(t, std::ranges::min_element(t));
        if (first.try_emplace(t, s.triangle).first->second == s.triangle) continue;
        dropped[s.triangle] = 1;
        any = true;
    }
    return any;
}

}  // namespace

std::vector<triangle_ids> drop_fins(std::span<const vec3f> points, std::span<const triangle_ids> triangles) {
    const sides found = find_sides(find_odd(points.size(), triangles), triangles);
    if (found.branching.empty()) return {};
    std::vector<char> dropped(triangles.size());
    bool any = drop_doubles(found, triangles, dropped);
    const topology::point_poly_connectivity around(triangles, static_cast<int>(points.size()));
    // All triangles at edge k of triangle t, in either direction, with t itself and those already
    // dropped among them. Callers have to leave out the dropped ones.
    const auto beside = [&](int t, int k) {
        std::vector<int> all;
        for (const int other : around[static_cast<int>(triangles[t][k])])
            if (std::ranges::count(triangles[other], triangles[t][(k + 1) % 3]) > 0) all.push_back(other);
        return all;
    };
    // Limits a fin to about half a percent of the mesh: 6 triangles of 1,000. A larger piece may
    // well be a wanted surface.
    const std::size_t most = 1 + triangles.size() / 200;
    for (const side& start : found.border) {
        if (dropped[start.triangle]) continue;
        // All up to where it branches off.
        std::vector<int> fin{start.triangle};
        bool isFin = false, isWhole = true;
        // `fin` grows while it is walked, hence the indices instead of iterators. The walk crosses
        // edges with exactly two triangles left and stops at borders and branchings.
        for (std::size_t i = 0; i < fin.size() && fin.size() <= most; ++i)
            for (int k = 0; k < 3; ++k) {
                const std::vector<int> sharing = beside(fin[i], k);
                const auto left = std::ranges::count_if(sharing, [&](int t) { return !dropped[t]; });
                // With three triangles at a branching, two remain once the fin is gone and the
                // surface goes on. With more the edge would still branch, so the piece stays.
                if (left > 2) isFin = true, isWhole &= left == 3;
                if (left != 2) continue;
                for (const int other : sharing)
                    if (!dropped[other] && std::ranges::find(fin, other) == fin.end()) fin.push_back(other);
            }
        // The size is tested again, since the loop above also ends when the limit is passed.
        if (!isFin || !isWhole || fin.size() > most) continue;
        for (const int t : fin) dropped[t] = 1;
        any = true;
    }
    if (!any) return {};
    std::vector<triangle_ids> kept;
    for (std::size_t t = 0; t < triangles.size(); ++t)
        if (!dropped[t]) kept.push_back(triangles[t]);
    return kept;
}

}  // namespace ml
