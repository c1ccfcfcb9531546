/*
 * Tests whether a triangle surface is closed or oriented by combining hashes of its edges, and
 * builds triangles that close an open one. Both tests try the given point ids first and unite
 * equal points only if that fails. For an open surface, the edges with an odd number of triangles
 * are collected, divided into loops, and each loop is filled.
 */
#include "VexelCAD/library/volume/lids.h"

#include <cstdint>
#include <unordered_map>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/ml/sort.h"
#include "VexelCAD/library/ml/weld.h"

namespace ml::voxel {
namespace {

/// The smaller point id above the larger one.
using edge = std::uint64_t;

// Both directions of an edge give the same key. Ids must be non-negative and fit 32 bits. If two
// corners are one point, their edge is dropped and the other two edges are equal, so they cancel
// out.
template <class Id, class Visit>
void VisitEdges(const triangle_ids& t, const Id& id, Visit&& visit) {
    for (int k = 0; k < 3; ++k) {
        const std::uint64_t a = id(t[k]), b = id(t[(k + 1) % 3]);
        if (a != b) visit(std::min(a, b) << 32 | std::max(a, b));
    }
}

// Without mixing, plain keys could cancel by their pattern: edges 0-1, 0-2 and 0-3 have the keys
// 1, 2 and 3, and 1 ^ 2 ^ 3 = 0. Each step is reversible, so different edges keep different
// values, and only key 0 gives 0, which needs two equal ends.
std::uint64_t Scramble(edge e) {
    e = (e ^ e >> 30) * 0xbf58476d1ce4e5b9u;
    e = (e ^ e >> 27) * 0x94d049bb133111ebu;
    return e ^ e >> 31;
}

/// Edges that come twice cancel each other out, so a closed surface gives 0. Others do once in 2^64.
template <class Id>
bool IsClosed(std::span<const triangle_ids> triangles, const Id& id) {
    return alg::parallel_reduce(
               static_cast<long>(triangles.size()), std::uint64_t{0},
               [&](long begin, long end, std::uint64_t sum) {
                   // XOR doesn't depend on order, so the threads' parts can be joined in any way.
                   // An edge of four triangles cancels too, one of three counts like a single one.
                   for (long i = begin; i < end; ++i) VisitEdges(triangles[i], id, [&](edge e) { sum ^= Scramble(e); });
                   return sum;
               },
               [](std::uint64_t a, std::uint64_t b) { return a ^ b; }) == 0;
}

/// The same for edges that come once in each direction.
template <class Id>
bool IsOriented(std::span<const triangle_ids> triangles, const Id& id) {
    return alg::parallel_reduce(
               static_cast<long>(triangles.size()), std::uint64_t{0},
               [&](long begin, long end, std::uint64_t sum) {
                   for (long i = begin; i < end; ++i)
                       for (int k = 0; k < 3; ++k) {
                           const std::uint64_t a = id(triangles[i][k]), b = id(triangles[i][(k + 1) % 3]);
                           // Edge 3-7 adds its hash when run from 3 to 7 and subtracts it from 7
                           // to 3, with unsigned wrap-around. Two runs the same way leave twice
                           // the hash, where IsClosed would see nothing.
                           if (a != b) sum += a < b ? Scramble(a << 32 | b) : -Scramble(b << 32 | a);
                       }
                   return sum;
               },
               [](std::uint64_t a, std::uint64_t b) { return a + b; }) == 0;
}

// Sorting brings equal keys together, and each run of odd length gives its edge once, so an edge
// with three triangles is listed a single time.
template <class Id>
std::vector<edge> OddEdges(std::span<const triangle_ids> triangles, const Id& id) {
    std::vector<edge> edges, odd;
    edges.reserve(3 * triangles.size());
    for (const triangle_ids& t : triangles) VisitEdges(t, id, [&](edge e) { edges.push_back(e); });
    alg::parallel_sort(edges.begin(), edges.end());
    for (std::size_t i = 0, end = 0; i < edges.size(); i = end) {
        while (end < edges.size() && edges[end] == edges[i]) ++end;
        if ((end - i) % 2) odd.push_back(edges[i]);
    }
    return odd;
}

/// Divides the edges into loops that pass no point twice. An even number of them meets in each point, so every walk
/// comes back to where it began.
std::vector<std::vector<int>> Loops(const std::vector<edge>& edges) {
    struct place {
        std::vector<int> edges;
        // Index of the point in the path, or -1 while it isn't on it; it has to change with every
        // push and pop.
        int on_path = -1;
    };
    std::unordered_map<int, place> places;
    const auto ends = [&](int e) {
        return std::pair(static_cast<int>(edges[e] >> 32), static_cast<int>(edges[e] & 0xffffffff));
    };
    for (int e = 0; e < static_cast<int>(edges.size()); ++e) {
        places[ends(e).first].edges.push_back(e);
        places[ends(e).second].edges.push_back(e);
    }

    std::vector<std::vector<int>> loops;
    std::vector<bool> used(edges.size());
    std::vector<int> path;
    for (int start = 0; start < static_cast<int>(edges.size()); ++start) {
        if (used[start]) continue;
        path.assign(1, ends(start).first);
        places[path[0]].on_path = 0;
        for (;;) {
            // An edge is listed at both its ends but used only once. The other entry is dropped
            // when it comes up here, so the work stays linear.
            std::vector<int>& around = places[path.back()].edges;
            while (!around.empty() && used[around.back()]) around.pop_back();
            // With even numbers of edges the walk can get stuck only at its first point, when the
            // path holds nothing else and all edges there are used, the one at `start` included.
            if (around.empty()) break;
            const int e = around.back();
            used[e] = true;
            const int next = ends(e).first == path.back() ? ends(e).second : ends(e).first;
            place& reached = places[next];
            if (reached.on_path < 0) {
                reached.on_path = static_cast<int>(path.size());
                path.push_back(next);
                continue;
            }
            // With the path 5, 8, 2, 9 and an edge from 9 to 8, the loop is 8, 2, 9. Points 2 and
            // 9 then leave the path, and the walk goes on from 8.
            loops.emplace_back(path.begin() + reached.on_path, path.end());
            while (path.back() != next) {
                places[path.back()].on_path = -1;
                path.pop_back();
            }
        }
        places[path[0]].on_path = -1;
    }
    return loops;
}

/// Cutting a polygon takes quadratic time, so a long loop is cut through some of its points only, and fans close what
/// remains along it.
void Close(std::span<const vec3f> points, const std::vector<int>& loop, std::vector<triangle_ids>& out) {
    constexpr std::size_t Most = 1000;
    // Up to 999 points the step is 1 and no fans arise. For 2500 points it is 3, which leaves 834
    // corners to the polygon.
    const std::size_t step = 1 + loop.size() / Most;
    std::vector<vec3f> corners;
    std::vector<int> ids;
    for (std::size_t i = 0; i < loop.size(); i += step) {
        ids.push_back(loop[i]);
        corners.push_back(points[loop[i]]);
        const std::size_t next = std::min(i + step, loop.size());
        // With step 3 the first fan is (0, 1, 2) and (0, 2, 3), so the polygon gets the edge 0-3.
        // The modulo leads the last fan back to the loop's first point.
        for (std::size_t k = i + 1; k < next; ++k) out.push_back({loop[i], loop[k], loop[(k + 1) % loop.size()]});
    }
    std::vector<std::array<int, 3>> triangles;
    geom::triangulate_polygon(corners, triangles);
    // The triangulation counts within `corners`; ids leads back to the surface's points.
    for (const auto& [a, b, c] : triangles) out.push_back({ids[a], ids[b], ids[c]});
}

}  // namespace

bool is_oriented(std::span<const vec3f> points, std::span<const triangle_ids> triangles) {
    if (IsOriented(triangles, [](long long id) { return id; })) return true;
    const buffer<int> united = equal_points(points);
    // Triangles that keep their own copies of shared points fail the first test, though their
    // edges match by place.
    return IsOriented(triangles, [&](long long i) { return united[i]; });
}

// The edges carry no direction here, so the lids' triangles needn't face the same way as their
// neighbours.
std::vector<triangle_ids> lids(std::span<const vec3f> points, std::span<const triangle_ids> triangles) {
    if (IsClosed(triangles, [](long long id) { return id; })) return {};
    const buffer<int> united = equal_points(points);
    const auto id = [&](long long i) { return united[i]; };
    if (IsClosed(triangles, id)) return {};
    std::vector<triangle_ids> out;
    for (const std::vector<int>& loop : Loops(OddEdges(triangles, id))) Close(points, loop, out);
    return out;
}

}  // namespace ml::voxel
