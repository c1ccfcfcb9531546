/*
 * Bends the edges of a mesh onto a closed crease line, so that the crease shows as a chain of
 * edges instead of being cut across by triangles. `Follow` samples the line, gathers the mesh
 * points near it as stones, picks one sure point for each stretch as a post and joins neighbouring
 * posts with `Way`. The points on these ways move onto the samples; then `TurnSlivers` repairs
 * flattened triangles and `Relax` smooths the surroundings. Stones are keyed by the point's index
 * in the mesh, which stays valid because points are moved but not added or removed.
 */
#include <map>
#include <queue>
#include <set>

#include "testing/phantom/surface.h"

namespace phantom {
namespace {

constexpr double kStep = .04;  // between samples of the crease

// The line is closed: its last point joins the first. Each side gives its start but not its end,
// so corners don't appear twice.
std::vector<Vec> Sample(const Line& crease) {
    std::vector<Vec> samples;
    for (std::size_t i = 0; i < crease.size(); ++i) {
        const Vec a = crease[i], b = crease[(i + 1) % crease.size()];
        // Rounding down makes the steps at least `kStep` on longer sides: a side of .1 gives 2
        // pieces of .05. A shorter side still gives its start.
        const int pieces = std::max(1, static_cast<int>(Length(b - a) / kStep));
        for (int n = 0; n < pieces; ++n) samples.push_back(a + (b - a) * (static_cast<double>(n) / pieces));
    }
    return samples;
}

/// A point of the mesh near the crease.
struct Stone {
    // Only from triangles whose three corners are all stones, so a way can't leave the band around
    // the crease.
    std::set<std::uint32_t> neighbours;
    int sample;       ///< the nearest one
    double distance;  ///< to it
};
using Stones = std::map<std::uint32_t, Stone>;

/// From `a` to `b` over the stones that are nearest to the crease, without both ends.
std::vector<std::uint32_t> Way(const Stones& stones, std::uint32_t a, std::uint32_t b,
                               const std::set<std::uint32_t>& used) {
    // The lowest cost at which each point has been reached, and the point before it.
    std::map<std::uint32_t, std::pair<double, std::uint32_t>> reached{{a, {0, a}}};
    std::priority_queue<std::pair<double, std::uint32_t>, std::vector<std::pair<double, std::uint32_t>>, std::greater<>>
        next;
    next.push({0, a});
    while (!next.empty() && next.top().second != b) {
        const auto [cost, here] = next.top();
        next.pop();
        // An older entry of a point that has since been reached more cheaply.
        if (cost > reached[here].first) continue;
        for (std::uint32_t to : stones.at(here).neighbours) {
            const auto stone = stones.find(to);
            // Points already on the crease are barred, so that ways don't cross or share points.
            // `b` is a post and therefore in `used`, hence the exception.
            if (stone == stones.end() || (to != b && used.contains(to))) continue;
            // The fixed .02 for each step favours fewer points: two stones at .01 cost .06, one at
            // .03 costs .05.
            const double sum = cost + .02 + stone->second.distance;
            const auto [old, first] = reached.insert({to, {sum, here}});
            if (!first && old->second.first <= sum) continue;
            old->second = {sum, here};
            next.push({sum, to});
        }
    }
    std::vector<std::uint32_t> way;
    // Without a route the way is empty, as it is when `a` and `b` are neighbours. The caller then
    // moves only `a`.
    if (next.empty()) return way;
    for (std::uint32_t p = reached[b].second; p != a; p = reached[p].second) way.push_back(p);
    std::reverse(way.begin(), way.end());
    return way;
}

/// A triangle whose corners all came to lie on the crease has no area: its longest side gives way to the other
/// diagonal.
void TurnSlivers(Mesh& mesh, const std::set<std::uint32_t>& fixed) {
    // Neighbouring triangles run along their common side in opposite directions, so the triangle
    // across the side from `a` to `c` is found under `{c, a}`.
    std::map<std::pair<std::uint32_t, std::uint32_t>, std::size_t> sides;  // as they run, to their triangles
    for (std::size_t i = 0; i < mesh.triangles.size(); ++i) {
        const auto& t = mesh.triangles[i];
        if (fixed.contains(t[0]) || fixed.contains(t[1]) || fixed.contains(t[2]))
            for (int k = 0; k < 3; ++k) sides[{t[k], t[(k + 1) % 3]}] = i;
    }
    const auto length = [&](std::uint32_t a, std::uint32_t b) {
        const auto &p = mesh.points[a], &q = mesh.points[b];
        return Length(Vec(p[0], p[1], p[2]) - Vec(q[0], q[1], q[2]));
    };
    for (std::size_t i = 0; i < mesh.triangles.size(); ++i) {
        auto& t = mesh.triangles[i];
        if (!fixed.contains(t[0]) || !fixed.contains(t[1]) || !fixed.contains(t[2])) continue;
        int k = 0;
        for (int side = 1; side < 3; ++side)
            if (length(t[side], t[(side + 1) % 3]) > length(t[k], t[(k + 1) % 3])) k = side;
        const std::uint32_t a = t[k], c = t[(k + 1) % 3], b = t[(k + 2) % 3];
        const auto across = sides.find({c, a});
        // At the rim of the mesh there is no triangle across, and the sliver stays.
        if (across == sides.end()) continue;
        const std::size_t other = across->second;
        std::uint32_t d = a;
        for (const std::uint32_t corner : mesh.triangles[other])
            if (corner != a && corner != c) d = corner;
        // With `d` on the crease too, the turn would only make other triangles with all corners on
        // it. If `b` and `d` are already joined, a second side between them would be shared by too
        // many triangles.
        if (fixed.contains(d) || sides.contains({b, d}) || sides.contains({d, b})) continue;
        // `{a, c, b}` and `{c, a, d}` become `{a, d, b}` and `{d, c, b}`. The four outer sides
        // keep their direction, so the surface keeps facing the same way.
        mesh.triangles[i] = {a, d, b};
        mesh.triangles[other] = {d, c, b};
        // Later slivers look up the same map, so it has to follow each turn: `a` to `d` now
        // belongs to `i`, and `c` to `b` to `other`.
        sides.erase({a, c});
        sides.erase({c, a});
        sides[{a, d}] = sides[{d, b}] = sides[{b, a}] = i;
        sides[{d, c}] = sides[{c, b}] = sides[{b, d}] = other;
    }
}

/// Evens out the surface beside the crease, where moved points have folded it.
void Relax(Mesh& mesh, const Crease& crease, const Stones& stones, const std::set<std::uint32_t>& fixed) {
    // Reads the mesh as it stands, so within a round later points already see the earlier ones
    // moved.
    const auto at = [&](std::uint32_t point) {
        const auto& p = mesh.points[point];
        return Vec(p[0], p[1], p[2]);
    };
    for (int round = 0; round < 6; ++round)
        for (const auto& [point, stone] : stones) {
            // Points on the crease hold still. So do those further than .7 from it, which form a
            // steady border towards the rest of the mesh.
            if (fixed.contains(point) || stone.distance > .7) continue;
            Vec middle;
            for (const std::uint32_t to : stone.neighbours) middle = middle + at(to) * (1. / stone.neighbours.size());
            Vec p = middle;
            for (int step = 0; step < 3; ++step) {
                // A Newton step back to where `solid` is zero, since the middle of the neighbours
                // lies off a curved surface. `g` is the gradient times `e`: with d = .02 and g =
                // (.001, 0, 0) the point moves by .02. The lower bound on the square keeps a flat
                // gradient from throwing it far away.
                const double e = 1e-3, d = crease.solid(p);
                const Vec g{crease.solid(p + Vec(e, 0, 0)) - d, crease.solid(p + Vec(0, e, 0)) - d,
                            crease.solid(p + Vec(0, 0, e)) - d};
                p = p - g * (d * e / std::max(Dot(g, g), e * e / 4));
            }
            // Where the surface bends sharply, the way to it may lead astray.
            if (Length(p - middle) > .1 || std::abs(crease.solid(p)) > 2e-3) continue;
            mesh.points[point] = {static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)};
        }
}

}  // namespace

// Changes the mesh in place. The order matters: the ways are settled and moved first, slivers are
// judged by the new positions, and smoothing comes last with the crease points fixed.
void Follow(Mesh& mesh, const Crease& crease) {
    const std::vector<Vec> samples = Sample(crease.line);
    const int count = static_cast<int>(samples.size());
    Stones stones;
    std::vector<char> known(mesh.points.size());  // 1 near the crease, 2 elsewhere
    auto near = [&](std::uint32_t point) {
        if (known[point]) return known[point] == 1;
        // Set before the tests, so each early return leaves the point marked as elsewhere. The
        // cheap tests come first and spare most points the search through all samples.
        known[point] = 2;
        const Vec p{mesh.points[point][0], mesh.points[point][1], mesh.points[point][2]};
        // Other surfaces may pass close by.
        if (Length(p - samples[0]) > 15 || std::abs(crease.solid(p)) > .05) return false;
        Stone stone{{}, 0, 1e9};
        for (int n = 0; n < count; ++n)
            if (const double d = Length(p - samples[n]); d < stone.distance) stone.distance = d, stone.sample = n;
        if (stone.distance > 1) return false;
        known[point] = 1;
        stones.emplace(point, stone);
        return true;
    };
    for (const auto& t : mesh.triangles) {
        if (!near(t[0]) || !near(t[1]) || !near(t[2])) continue;
        for (int i = 0; i < 3; ++i) stones[t[i]].neighbours.insert({t[(i + 1) % 3], t[(i + 2) % 3]});
    }

    // The nearest point in each of these stretches is sure to be on the way. Where something else covers the crease,
    // there is none.
    const int stretch = 40;
    // Together they give the mean length of an edge. Comparing `distance * pairs` with `edges`
    // tests a distance against that mean without dividing.
    double edges = 0, pairs = 0;
    for (const auto& [point, stone] : stones)
        for (const std::uint32_t to : stone.neighbours) {
            const auto &p = mesh.points[point], &q = mesh.points[to];
            edges += Length(Vec(p[0], p[1], p[2]) - Vec(q[0], q[1], q[2])), ++pairs;
        }
    std::vector<std::uint32_t> posts;
    std::vector<int> stretches;
    // A rest of fewer than 40 samples at the end gets no post. Only the first half of each stretch
    // is searched, which keeps the posts of successive stretches at least 21 samples apart.
    for (int from = 0; from + stretch <= count; from += stretch) {
        const std::pair<const std::uint32_t, Stone>* best = nullptr;
        for (const auto& stone : stones)
            if (stone.second.sample >= from && stone.second.sample < from + stretch / 2)
                if (!best || stone.second.distance < best->second.distance) best = &stone;
        if (!best || best->second.distance * pairs > edges) continue;
        posts.push_back(best->first);
        stretches.push_back(from / stretch);
    }
    // All posts are barred from the start, so that no way runs through a post of another stretch.
    std::set<std::uint32_t> used(posts.begin(), posts.end());
    for (std::size_t i = 0; i < posts.size(); ++i) {
        const std::uint32_t a = posts[i], b = posts[(i + 1) % posts.size()];
        // Joins only posts of successive stretches, around the end as well: with 10 stretches,
        // from 9 to 0 gives (0 - 9 + 10) % 10 = 1. From 2 to 4 gives 2, so the gap stays open.
        if ((stretches[(i + 1) % posts.size()] - stretches[i] + count / stretch) % (count / stretch) != 1) continue;
        const std::vector<std::uint32_t> way = Way(stones, a, b, used);
        // A detour means that the crease can't be seen here.
        const auto strays = [&](std::uint32_t point) { return stones[point].distance * pairs > 2.5 * edges; };
        if (std::any_of(way.begin(), way.end(), strays)) continue;
        used.insert(way.begin(), way.end());
        // The last post joins the first one a full turn later: with 400 samples, 370 to 5 becomes
        // 370 to 405, and `move` wraps it back. `to` has to lie beyond `from`, as the spreading
        // below is computed without a sign.
        const int from = stones[a].sample, to = stones[b].sample + (i + 1 == posts.size() ? count : 0);
        auto move = [&](std::uint32_t point, int sample) {
            const Vec p = samples[sample % count];
            mesh.points[point] = {static_cast<float>(p.x), static_cast<float>(p.y), static_cast<float>(p.z)};
        };
        move(a, from);
        // Spreads the points evenly between the posts: three between samples 10 and 50 go to 20,
        // 30 and 40. `b` is left to its own turn as `a`.
        for (std::size_t n = 0; n < way.size(); ++n)
            move(way[n], from + static_cast<int>((to - from) * (n + 1) / (way.size() + 1)));
    }
    TurnSlivers(mesh, used);
    Relax(mesh, crease, stones, used);
}

}  // namespace phantom
