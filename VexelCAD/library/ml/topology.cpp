/*
 * Derives the connectivity of a triangle mesh: triangles around a point, points next to a point,
 * the triangle across an edge, and half-edges. Edge neighbours rest on one step: the lists of
 * triangles around the edge's two ends are intersected, and what remains besides the triangle
 * itself is its neighbour. That needs point_poly_connectivity built first, from the same
 * triangles, with each list in descending order. Special marks stand in for a neighbour when there
 * is none, several, or one that doesn't fit.
 */
#include "VexelCAD/library/ml/topology.h"

#include <atomic>

#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/ranges.h"

namespace ml::topology {
namespace {

using triangles_type = std::span<const triangle_ids>;

/// The triangle other than `self` in both lists, Boundary without one, NonManifold with several.
int Common(std::span<const int> a, std::span<const int> b, int self) {
    // A merge of two descending lists: {9, 5, 2} and {7, 5, 2} with self 2 give 5, and a second
    // common triangle would give NonManifold. The comparison with `found` matters for triangles
    // that use a point twice, and so stand twice in its list.
    int found = Boundary;
    for (auto x = a.begin(), y = b.begin(); x != a.end() && y != b.end();) {
        if (*x > *y) {
            ++x;
        } else if (*y > *x) {
            ++y;
        } else {
            if (*x != self && *x != found) {
                if (found != Boundary) return NonManifold;
                found = *x;
            }
            ++x;
            ++y;
        }
    }
    return found;
}

int Across(triangles_type triangles, const point_poly_connectivity& around, int t, int slot) {
    const triangle_ids& ids = triangles[t];
    return Common(around[static_cast<int>(ids[slot])], around[static_cast<int>(ids[(slot + 1) % 3])], t);
}

/// Whether some triangle's edge has `across` on its other side. Stops early.
bool AnyEdge(triangles_type triangles, const point_poly_connectivity& around, int across) {
    std::atomic<bool> found{false};
    alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        if (found.load(std::memory_order_relaxed)) return;
        for (int slot = 0; slot < 3; ++slot)
            if (Across(triangles, around, static_cast<int>(t), slot) == across) found = true;
    });
    return found;
}

}  // namespace

point_poly_connectivity::point_poly_connectivity(triangles_type triangles, int points) {
    if (points <= 0) return;
    const long corners = 3 * static_cast<long>(triangles.size());
    // Reads the corners as one flat array, so corner i belongs to triangle i / 3. Point ids must
    // lie in 0 to points - 1, as they index offsets unchecked.
    const long long* const point = triangles.empty() ? nullptr : triangles[0].data();
    offsets.resize(points + 1);
    alg::parallel_fill(offsets, 0);
    ids.resize(corners);

    const bool parallel = corners > 100000 && thread::concurrency() > 1;
    if (parallel)
        alg::parallel_for(
            corners, [&](long i) { std::atomic_ref(offsets[point[i]]).fetch_add(1, std::memory_order_relaxed); },
            16384);
    else
        for (long i = 0; i < corners; ++i) ++offsets[point[i]];
    // Counts become starts, and the extra last entry becomes the total: counts 2, 1, 3 and the
    // spare 0 turn into 0, 2, 3, 6.
    alg::exclusive_sum(offsets.data(), points + 1);
    if (parallel) {
        buffer<int> ends(points);
        alg::parallel_copy(offsets.data() + 1, points, ends.data());
        alg::parallel_for(
            corners,
            [&](long i) {
                ids[std::atomic_ref(ends[point[i]]).fetch_sub(1, std::memory_order_relaxed) - 1] =
                    static_cast<int>(i / 3);
            },
            16384);
        alg::parallel_for(points, [&](long p) {
            // The order of arrival isn't fixed, the result is. Lists are short.
            int* const begin = ids.data() + offsets[p];
            int* const end = ids.data() + offsets[p + 1];
            // Descending, as Common requires and as the serial branch gives by itself.
            if (end - begin > 32) return std::sort(begin, end, std::greater<>());
            for (int* i = begin + 1; i < end; ++i)
                for (int* k = i; k > begin && k[-1] < *k; --k) std::swap(k[-1], *k);
        });
    } else {
        std::vector<int> ends(offsets.begin() + 1, offsets.end());
        // Triangles come in ascending order and lists fill from the back, so they end up
        // descending: 2, 5, 9 are stored as 9, 5, 2.
        for (long i = 0; i < corners; ++i) ids[--ends[point[i]]] = static_cast<int>(i / 3);
    }
}

point_point_connectivity::point_point_connectivity(triangles_type triangles, const point_poly_connectivity& around) {
    if (around.size() == 0) return;
    alg::parallel_transform_with_offsets<int>(
        around.size(),
        [&](long p, std::vector<int>& out) {
            const std::size_t start = out.size();
            for (const int t : around[static_cast<int>(p)]) {
                const triangle_ids& c = triangles[t];
                const int corner = c[0] == p ? 0 : c[1] == p ? 1 : 2;
                // The corner before p, then the one after: for triangle (4, 7, 9) and p = 7 that
                // is 4, then 9.
                for (const int step : {2, 1}) {
                    const int other = static_cast<int>(c[(corner + step) % 3]);
                    if (other != p && std::find(out.begin() + start, out.end(), other) == out.end())
                        out.push_back(other);
                }
            }
        },
        ids, offsets);
}

polygon_half_edges compute_polygon_half_edges(triangles_type triangles, const point_poly_connectivity& around) {
    polygon_half_edges across(triangles.size());
    alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
        for (int slot = 0; slot < 3; ++slot) across[t][slot] = Across(triangles, around, static_cast<int>(t), slot);
    });
    return across;
}

half_edges::half_edges(triangles_type triangles, const point_poly_connectivity& around) {
    const long count = static_cast<long>(triangles.size());
    polygon_half_edges across = compute_polygon_half_edges(triangles, around);
    const auto from = [&](long t, int slot) { return static_cast<int>(triangles[t][slot]); };
    const auto to = [&](long t, int slot) { return static_cast<int>(triangles[t][(slot + 1) % 3]); };
    const auto opposite = [&](int t, int a, int b) {  // the slot that runs from b to a
        for (int slot = 0; slot < 3; ++slot)
            if (from(t, slot) == b && to(t, slot) == a) return slot;
        return -1;
    };
    alg::parallel_for(count, [&](long t) {
        for (int slot = 0; slot < 3; ++slot) {
            int& other = across[t][slot];
            // A neighbour that runs the edge in the same direction is turned the other way, so the
            // two can't share a pair of half-edges. An edge whose ends are one point can't either.
            if (from(t, slot) == to(t, slot) || (other >= 0 && opposite(other, from(t, slot), to(t, slot)) < 0))
                other = Conflict;
        }
    });

    // Edges that run from the lower to the higher point come first, then those that this left without a half-edge.
    constexpr int Order[] = {2, 0, 1};
    // Of two matching neighbours one runs up and emits the edge for both, in pass 0. A falling
    // side emits only when it has no such neighbour, in pass 1. Thus each side of a triangle gets
    // a half-edge.
    const auto emits = [&](int pass, long t, int slot) {
        const bool up = from(t, slot) <= to(t, slot);
        return pass == 0 ? up : !up && across[t][slot] < 0;
    };
    // `start` holds counts for both passes, then their running sum, which gives each triangle a
    // range of its own to write in parallel. `corner` maps 3 * t + slot to a half-edge.
    buffer<int> corner(3 * count), start(2 * count);
    alg::parallel_fill(corner, -1);
    for (const int pass : {0, 1})
        alg::parallel_for(count, [&](long t) {
            start[pass * count + t] = emits(pass, t, 0) + emits(pass, t, 1) + emits(pass, t, 2);
        });
    edges.resize(2 * static_cast<std::size_t>(alg::exclusive_sum(start.data(), 2 * count)));
    for (const int pass : {0, 1})
        alg::parallel_for(count, [&](long t) {
            int h = 2 * start[pass * count + t];
            for (const int slot : Order) {
                if (!emits(pass, t, slot)) continue;
                const int other = across[t][slot], a = from(t, slot), b = to(t, slot);
                // next and prev hold slots for now, since the other half-edges of the triangle may
                // not exist yet. The partner sits at h + 1, with h even.
                edges[h] = {static_cast<int>(t), a, slot, slot};
                edges[h + 1] = {other, b, -1, -1};
                corner[3 * t + slot] = h;
                if (other >= 0) {
                    // This finds a slot, because neighbours without a matching side became
                    // Conflict above. That side emits nothing itself, so its corner entry is
                    // written only here.
                    const int theirs = opposite(other, a, b);
                    edges[h + 1].next = theirs;
                    corner[3 * static_cast<long>(other) + theirs] = h + 1;
                }
                h += 2;
            }
        });
    alg::parallel_for(static_cast<long>(edges.size()), [&](long h) {
        half_edge& e = edges[h];
        if (e.polygon < 0) return;
        // Needs `corner` complete, hence a loop of its own. Slot 2 is followed by slot 0 and
        // preceded by slot 1.
        const int slot = e.next;
        e.next = corner[3 * static_cast<long>(e.polygon) + (slot + 1) % 3];
        e.prev = corner[3 * static_cast<long>(e.polygon) + (slot + 2) % 3];
    });

    // The boundary half-edges form trails.
    const buffer<int> outer = alg::parallel_transform_if<int>(
        static_cast<long>(edges.size()), [&](long h) { return edges[h].polygon == Boundary; },
        [](long h) { return static_cast<int>(h); });
    if (!outer.empty()) {
        std::vector<int> number(around.size(), -1);
        std::vector<graph::edge> trail;
        trail.reserve(outer.size());
        int points = 0;
        // Boundary points get dense numbers from 0 in order of first use, which keeps the graph as
        // small as the boundary.
        const auto numbered = [&](int p) { return number[p] < 0 ? number[p] = points++ : number[p]; };
        for (const int h : outer) {
            const int a = numbered(edges[h].point);
            trail.emplace_back(a, numbered(target(h)));
        }
        // Several boundaries may meet in one point. An Eulerian path uses an edge once, so a
        // half-edge gets at most one successor and one predecessor.
        const graph::id_lists paths = graph::find_eulerian_paths(trail, graph::vertex_edge_connectivity(points, trail));
        const auto link = [&](int a, int b) {
            edges[a].next = b;
            edges[b].prev = a;
        };
        for (int i = 0; i < paths.size(); ++i) {
            const std::span<const int> path = paths[i];
            if (path.size() < 2) continue;
            for (std::size_t k = 1; k < path.size(); ++k) link(outer[path[k - 1]], outer[path[k]]);
            // The trail becomes a loop only if its last half-edge ends where the first starts;
            // otherwise its two ends stay open.
            if (target(outer[path.back()]) == edges[outer[path.front()]].point)
                link(outer[path.back()], outer[path.front()]);
        }
    }
    rebuild_entity_handles(static_cast<int>(count), around.size());
}

void half_edges::rebuild_entity_handles(int polygons, int points) {
    polygon_handles.assign(std::max(polygons, 0), -1);
    point_handles.assign(std::max(points, 0), -1);
    // Runs backwards, so the lowest half-edge is written last and wins: of 0 and 6 at one point, 0
    // stays. Points and polygons without a half-edge that has a triangle keep -1.
    for (std::size_t h = edges.size(); h-- > 0;) {
        const half_edge& e = edges[h];
        if (e.polygon < 0) continue;
        if (e.polygon < polygons) polygon_handles[e.polygon] = static_cast<int>(h);
        if (e.point >= 0 && e.point < points) point_handles[e.point] = static_cast<int>(h);
    }
}

// An empty mesh counts as closed, and an edge with several neighbours isn't a boundary.
bool is_closed(triangles_type triangles, const point_poly_connectivity& around) {
    return !AnyEdge(triangles, around, Boundary);
}

// Looks at edges only: two parts that touch in just one point pass, and so do open edges.
bool is_manifold(triangles_type triangles, const point_poly_connectivity& around) {
    return !AnyEdge(triangles, around, NonManifold);
}

std::vector<int> non_manifold_triangles(triangles_type triangles, const point_poly_connectivity& around) {
    const buffer<int> found = alg::parallel_transform_if<int>(
        static_cast<long>(triangles.size()),
        [&](long t) {
            // One such edge is enough, so a triangle is listed once. Where three share an edge,
            // all three are listed.
            for (int slot = 0; slot < 3; ++slot)
                if (Across(triangles, around, static_cast<int>(t), slot) == NonManifold) return true;
            return false;
        },
        [](long t) { return static_cast<int>(t); });
    return {found.begin(), found.end()};
}

}  // namespace ml::topology
