/*
 * Finds triangles that cross, and repeats an edit until it adds no crossings or the attempts run
 * out. A crossing is stored as the corners of its triangles with their size, which sets how far an
 * old crossing excuses a new one and how far around it original points are held. make_untangled
 * hands the held points back to the edit and returns the result with the fewest new crossings.
 */
#include "VexelCAD/library/remesh/untangled.h"

#include <algorithm>
#include <optional>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/crossings.h"

namespace ml::csg {

std::vector<tangle> find_tangles(std::span<const vec3f> points, std::span<const triangle_ids> triangles, Job& job) {
    std::vector<tangle> found;
    // A crossing pair gives six entries, three for each triangle. A triangle in several pairs
    // comes up again for each of them.
    for (const auto& [a, b] : find_crossing_walls(points, triangles, job))
        for (const int t : {a, b}) {
            const auto& [p, q, r] = triangles[t];
            // The size is the longest edge; comparing squares leaves a single root to take.
            const float size = std::sqrt(std::max(
                {distance2(points[p], points[q]), distance2(points[q], points[r]), distance2(points[r], points[p])}));
            for (const long long corner : triangles[t]) found.push_back({points[corner], size});
        }
    return found;
}

std::vector<tangle> find_tangles(const edit_mesh& mesh, Job& job) {
    buffer<triangle_ids> corners(mesh.triangle_count());
    alg::parallel_for(mesh.triangle_count(), [&](long t) {
        // Each pass writes its own slot, so the threads need no lock.
        corners[t] = {mesh.corners[3 * t], mesh.corners[3 * t + 1], mesh.corners[3 * t + 2]};
    });
    return find_tangles(mesh.points, corners, job);
}

std::vector<tangle> new_tangles(std::vector<tangle> found, const std::vector<tangle>& given) {
    if (given.empty()) return found;
    std::vector<vec3f> places;
    for (const tangle& t : given) places.push_back(t.place);
    const rtree::points tree(places);
    // 4 * size * size is the square of twice the size: for a longest edge of 0.5, an old crossing
    // within 1 excuses the corner.
    std::erase_if(found, [&](const tangle& t) { return bool(tree.closest(t.place, 4 * t.size * t.size)); });
    return found;
}

Result<edit_mesh> make_untangled(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                 const std::function<Result<edit_mesh>(std::span<const int> held)>& edit, Job& job) {
    constexpr int Attempts = 6;
    std::vector<int> held;
    std::optional<rtree::points> tree;
    std::optional<std::vector<tangle>> given;
    std::optional<edit_mesh> best;
    std::size_t least = 0;
    for (int attempt = 1; attempt <= Attempts; ++attempt) {
        auto made = edit(held);
        if (!made) return made;
        std::vector<tangle> found = find_tangles(*made, job);
        // The original is searched and indexed at the first crossing, so an edit without any costs
        // neither.
        if (!found.empty() && !given) {
            given = find_tangles(points, triangles, job);
            tree.emplace(points);
        }
        if (job.IsCancelled()) return Cancelled();
        if (given) found = new_tangles(std::move(found), *given);
        // On a tie the earlier result stays, for which no more points were held.
        const bool better = !best || found.size() < least;
        if (better) {
            best = std::move(*made);
            least = found.size();
        }
        if (found.empty()) break;
        // The tree is built from the original's points, so `held` has their numbers, as the edit
        // expects. It keeps those of earlier attempts; sorting below removes the repeated ones.
        for (const tangle& t : found)
            for (const int near : tree->within(t.place, t.size * static_cast<float>(attempt))) held.push_back(near);
        std::ranges::sort(held);
        held.erase(std::ranges::unique(held).begin(), held.end());
    }
    // The first attempt fills `best` whatever it looks like, so there is a result here, perhaps
    // with crossings left.
    return std::move(*best);
}

}  // namespace ml::csg
