/*
 * Looks up the triangles at a mesh's edges and collects the rims of its holes. find_rims takes the
 * border paths, walks the closed ones backwards and cuts a loop off when a point comes up again,
 * so no rim holds a point twice. The rims share one list of ids, and offsets mark where the next
 * begins.
 */
#include "VexelCAD/library/holes/surface.h"

#include <algorithm>

namespace ml::holes {

// Gives 1 for a border edge, 2 for an inner edge of a manifold mesh and 0 when no triangle has
// both points.
int surface::triangles_at(int a, int b) const {
    int count = 0;
    for (const int t : around[a]) count += std::ranges::count(triangles[t], b) > 0;
    return count;
}

int surface::beyond(int a, int b) const {
    for (const int t : around[a]) {
        const triangle_ids& c = triangles[t];
        if (std::ranges::count(c, b) > 0)
            for (const long long p : c)
                if (p != a && p != b) return static_cast<int>(p);
    }
    return -1;
}

topology::id_lists find_rims(const surface& s, int* loose) {
    const topology::id_lists loops = topology::compute_boundary_paths(s.triangles, s.around);
    topology::id_lists rims;
    rims.offsets.push_back(0);
    std::vector<int> way;
    std::vector<char> on(s.points.size(), 0);
    int edges = 0;
    for (int i = 0; i < loops.size(); ++i) {
        const auto loop = loops[i];
        edges += static_cast<int>(loop.size()) - 1;
        if (loop.size() < 4 || loop.front() != loop.back()) continue;
        way.clear();
        // The surface's triangles run along the loop, so those of the filling run against it.
        for (std::size_t k = loop.size(); k-- > 0;) {
            const int p = loop[k];
            // In A B C D B E A the second B cuts off the rim B C D, and the last A cuts off A B E.
            // Pieces of two points are dropped.
            if (on[p]) {
                const auto begin = std::ranges::find(way, p);
                if (way.end() - begin >= 3) {
                    rims.ids.insert(rims.ids.end(), begin, way.end());
                    rims.offsets.push_back(static_cast<int>(rims.ids.size()));
                }
                for (auto it = begin; it != way.end(); ++it) on[*it] = 0;
                way.erase(begin, way.end());
            }
            way.push_back(p);
            on[p] = 1;
        }
        for (const int p : way) on[p] = 0;
    }
    // A rim has as many edges as points, so the difference is what was left out.
    if (loose) *loose = edges - static_cast<int>(rims.ids.size());
    return rims;
}

}  // namespace ml::holes
