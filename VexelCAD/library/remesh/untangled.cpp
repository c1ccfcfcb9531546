#include "VexelCAD/library/remesh/untangled.h"

#include <algorithm>
#include <optional>

#include "VexelCAD/library/remesh/crossings.h"

namespace ml::csg {

Result<edit_mesh> make_untangled(std::span<const vec3f> original,
                                 const std::function<Result<edit_mesh>(std::span<const int> held)>& edit, Job& job) {
    constexpr int Attempts = 4;
    std::vector<int> held;
    std::optional<rtree::points> tree;
    std::optional<edit_mesh> best;
    std::size_t least = 0;
    for (int attempt = 1; attempt <= Attempts; ++attempt) {
        auto made = edit(held);
        if (!made) return made;
        buffer<triangle_ids> triangles(made->triangle_count());
        for (int t = 0; t < made->triangle_count(); ++t)
            triangles[t] = {made->corners[3 * t], made->corners[3 * t + 1], made->corners[3 * t + 2]};
        const auto found = find_crossings(made->points, triangles, 0, nullptr, job);
        if (job.IsCancelled()) return Cancelled();
        const buffer<vec3f> points = made->points;
        const bool better = !best || found.size() < least;
        if (better) {
            best = std::move(*made);
            least = found.size();
        }
        if (found.empty() || !better) break;
        if (!tree) tree.emplace(original);
        for (const auto& [a, b] : found)
            for (const int t : {a, b}) {
                const auto& [p, q, r] = triangles[t];
                const float size = std::sqrt(std::max({distance2(points[p], points[q]), distance2(points[q], points[r]),
                                                       distance2(points[r], points[p])}));
                for (const long long corner : triangles[t])
                    for (const int near : tree->within(points[corner], size * static_cast<float>(attempt)))
                        held.push_back(near);
            }
        std::ranges::sort(held);
        held.erase(std::ranges::unique(held).begin(), held.end());
    }
    return std::move(*best);
}

}  // namespace ml::csg
