#include <algorithm>
#include <cstdint>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/ml/topology.h"

namespace ml::topology {

namespace {

/// Marks the ends of all edges that an odd number of triangles share, so that only edges between them need a closer
/// look: the sum of what each neighbour is worth, which cancels where it comes twice.
buffer<char> odd_points(std::span<const triangle_ids> triangles, const point_poly_connectivity& around) {
    const auto worth = [](long long id) {
        const auto x = static_cast<std::uint64_t>(id + 1) * 0x9E3779B97F4A7C15;
        return (x ^ x >> 29) * 0xBF58476D1CE4E5B9;
    };
    buffer<char> odd(around.size());
    alg::parallel_for(around.size(), [&](long p) {
        std::uint64_t sum = 0;
        bool flat = false;
        for (const int t : around[static_cast<int>(p)]) {
            const auto& [a, b, c] = triangles[t];
            sum ^= worth(a) ^ worth(b) ^ worth(c) ^ worth(p);
            flat |= a == b || b == c || c == a;
        }
        odd[p] = flat || sum != 0;
    });
    return odd;
}

}  // namespace

std::vector<std::pair<int, int>> compute_boundary_edges(std::span<const triangle_ids> triangles,
                                                        const point_poly_connectivity& around) {
    const auto alone = [&](long t, int a, int b) {
        const std::span<const int> left = around[a], right = around[b];
        for (auto x = left.begin(), y = right.begin(); x != left.end() && y != right.end();) {
            if (*x == *y && *x != t) return false;
            *x > *y ? ++x : *y > *x ? ++y : (++x, ++y);
        }
        return true;
    };
    const buffer<char> odd = odd_points(triangles, around);
    const auto edges = alg::parallel_collect<std::pair<int, int>>(
        static_cast<long>(triangles.size()), [&](long t, std::vector<std::pair<int, int>>& out) {
            for (const int slot : {2, 0, 1}) {
                const int a = static_cast<int>(triangles[t][slot]), b = static_cast<int>(triangles[t][(slot + 1) % 3]);
                if (a != b && odd[a] && odd[b] && alone(t, a, b)) out.emplace_back(a, b);
            }
        });
    return {edges.begin(), edges.end()};
}

id_lists compute_boundary_paths(std::span<const triangle_ids> triangles, const point_poly_connectivity& around) {
    return compute_boundary_paths_from_edges(compute_boundary_edges(triangles, around));
}

id_lists compute_boundary_paths_from_edges(std::span<const std::pair<int, int>> edges) {
    id_lists paths;
    if (edges.empty()) return paths;

    // Points get small numbers of their own: a boundary is a small part of a mesh.
    std::vector<int> points;
    points.reserve(2 * edges.size());
    for (const auto& [a, b] : edges) points.insert(points.end(), {a, b});
    std::sort(points.begin(), points.end());
    points.erase(std::unique(points.begin(), points.end()), points.end());
    const auto number = [&](int p) {
        return static_cast<int>(std::lower_bound(points.begin(), points.end(), p) - points.begin());
    };
    std::vector<graph::edge> local;
    std::vector<int> surplus(points.size());  // edges that leave minus edges that arrive
    local.reserve(edges.size());
    for (const auto& [a, b] : edges) {
        local.emplace_back(number(a), number(b));
        ++surplus[local.back().first];
        --surplus[local.back().second];
    }
    const graph::vertex_edge_connectivity from(static_cast<int>(points.size()), local);
    std::vector<int> left(points.size());
    for (std::size_t p = 0; p < points.size(); ++p) left[p] = static_cast<int>(from[static_cast<int>(p)].size());

    // A walk that comes back to a point it passed has closed a loop there, which is taken out; so loops that touch
    // each other stay apart.
    std::vector<bool> used(edges.size());
    std::vector<int> walk, place(points.size(), -1);
    paths.offsets.push_back(0);
    const auto report = [&](std::size_t first) {
        for (std::size_t i = first; i < walk.size(); ++i) paths.ids.push_back(points[walk[i]]);
        paths.offsets.push_back(static_cast<int>(paths.ids.size()));
    };
    const auto run = [&](int start, int edge) {
        walk.assign(1, start);
        place[start] = 0;
        while (edge >= 0) {
            used[edge] = true;
            const int p = local[edge].second;
            walk.push_back(p);
            if (place[p] >= 0) {
                const std::size_t first = place[p];
                report(first);
                for (std::size_t i = first + 1; i + 1 < walk.size(); ++i) place[walk[i]] = -1;
                walk.resize(first + 1);
            } else {
                place[p] = static_cast<int>(walk.size()) - 1;
            }
            edge = -1;
            const std::span<const int> out = from[p];
            while (left[p] > 0 && edge < 0)
                if (const int next = out[--left[p]]; !used[next]) edge = next;
        }
        if (walk.size() > 1) report(0);
        for (const int p : walk) place[p] = -1;
    };
    // Open lines first, from where they begin, as edges with conflicting directions leave them.
    for (const bool open : {true, false})
        for (std::size_t e = 0; e < edges.size(); ++e) {
            const int start = local[e].first;
            if (used[e] || (open && surplus[start] <= 0)) continue;
            --surplus[start];
            run(start, static_cast<int>(e));
        }
    return paths;
}

}  // namespace ml::topology
