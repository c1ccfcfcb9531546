#include "VexelCAD/library/remesh/untangled.h"

#include <algorithm>
#include <optional>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/crossings.h"

namespace ml::csg {
namespace {

struct tangle {
    vec3f place;
    float size;  ///< of the triangle there
};

std::vector<tangle> find_tangles(std::span<const vec3f> points, std::span<const triangle_ids> triangles, Job& job) {
    std::vector<tangle> found;
    for (const auto& [a, b] : find_crossing_walls(points, triangles, job))
        for (const int t : {a, b}) {
            const auto& [p, q, r] = triangles[t];
            const float size = std::sqrt(std::max(
                {distance2(points[p], points[q]), distance2(points[q], points[r]), distance2(points[r], points[p])}));
            for (const long long corner : triangles[t]) found.push_back({points[corner], size});
        }
    return found;
}

}  // namespace

Result<edit_mesh> make_untangled(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                 const std::function<Result<edit_mesh>(std::span<const int> held)>& edit, Job& job) {
    constexpr int Attempts = 6;
    std::vector<int> held;
    std::optional<rtree::points> tree, given;
    std::optional<edit_mesh> best;
    std::size_t least = 0;
    for (int attempt = 1; attempt <= Attempts; ++attempt) {
        auto made = edit(held);
        if (!made) return made;
        buffer<triangle_ids> corners(made->triangle_count());
        alg::parallel_for(made->triangle_count(), [&](long t) {
            corners[t] = {made->corners[3 * t], made->corners[3 * t + 1], made->corners[3 * t + 2]};
        });
        std::vector<tangle> found = find_tangles(made->points, corners, job);
        if (!found.empty() && !given) {
            std::vector<vec3f> places;
            for (const tangle& t : find_tangles(points, triangles, job)) places.push_back(t.place);
            given.emplace(places);
            tree.emplace(points);
        }
        if (job.IsCancelled()) return Cancelled();
        std::erase_if(found, [&](const tangle& t) { return bool(given->closest(t.place, 4 * t.size * t.size)); });
        const bool better = !best || found.size() < least;
        if (better) {
            best = std::move(*made);
            least = found.size();
        }
        if (found.empty()) break;
        for (const tangle& t : found)
            for (const int near : tree->within(t.place, t.size * static_cast<float>(attempt))) held.push_back(near);
        std::ranges::sort(held);
        held.erase(std::ranges::unique(held).begin(), held.end());
    }
    return std::move(*best);
}

}  // namespace ml::csg
