/*
 * Removes crossings and folds from an offset surface in rounds. Each round restores the original
 * triangles, turns their edges, and looks for triangles that still cross or lie upside down. Their
 * corners are put back on their voxel edges and held, which also keeps the edges around them from
 * being turned in the next round. The rounds end when nothing is wrong or no further point can be
 * held.
 */
#include "VexelCAD/library/volume/crease_finisher.h"

#include <atomic>
#include <cmath>
#include <utility>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/crease_edges.h"

namespace ml::voxel {

/// Moves a point along its edge between two voxels to where the distance to the mesh is exact.
vec3f crease_finisher::along_its_edge(const vec3f& point) const {
    // A point on an edge between voxels has whole grid coordinates but for one, and that one gives
    // the axis: at (4, 7.3, 2) it is y, searched from 7.001 to 7.999.
    int axis = 0;
    double inside[3], most = 0;
    for (int k = 0; k < 3; ++k) {
        inside[k] = (point[k] - voxels.origin[k]) / voxels.spacing[k];
        const double off = std::abs(inside[k] - std::round(inside[k]));
        if (off > most) axis = k;
        most = std::max(most, off);
    }
    const auto at = [&](double place) {
        vec3f p = point;
        p[axis] = static_cast<float>(voxels.origin[axis] + place * voxels.spacing[axis]);
        return p;
    };
    const auto beyond = [&](double place) { return std::sqrt(mesh.closest(at(place)).distance2) > std::abs(distance); };
    constexpr double Apart = 1e-3;  // as the surface has it from the start
    double low = std::floor(inside[axis]) + Apart, high = low + 1 - 2 * Apart;
    const bool first = beyond(low);
    // With both ends on the same side of the distance there is no change to search for, so the
    // point stays.
    if (beyond(high) == first) return point;
    // Ten halvings bring 0.998 of a voxel below a thousandth.
    for (int step = 0; step < 10; ++step) {
        const double middle = (low + high) / 2;
        (beyond(middle) == first ? low : high) = middle;
    }
    return at((low + high) / 2);
}

// Returns false when cancelled, which may leave points and triangles half done. True means that
// nothing more can be done here: crossings whose corners are all held may remain.
bool crease_finisher::run(std::span<vec3f> points, std::span<triangle_ids> triangles, Job& job) const {
    const long count = static_cast<long>(triangles.size());
    const std::vector<triangle_ids> before(triangles.begin(), triangles.end());
    std::vector<unsigned char> held(points.size()), near, wrong(points.size());
    const auto is_folded = [&](const triangle_ids& t) {
        const auto& [a, b, c] = t;
        // Held corners don't move again, so reporting this triangle would achieve nothing.
        if (held[a] & held[b] & held[c]) return false;
        const vec3f normal = cross(points[b] - points[a], points[c] - points[a]);
        const float size = length(normal), upright = dot(normal, normalized(away[a] + away[b] + away[c]));
        // Folded means more than 120 degrees away from the mean direction of its corners. Tiny
        // triangles are left out, as their normals say little.
        return size > 0.02f * voxel * voxel && (distance < 0 ? -upright : upright) < -0.5f * size;
    };
    rtree::triangles tree;
    std::vector<vec3f> placed(points.size());  // as the caller gets them: turning rounds them once more
    for (int round = 0;; ++round) {
        const std::vector<triangle_ids> last(triangles.begin(), triangles.end());
        // Turning starts afresh, as edges turned in the last round may now touch held points and
        // have to stay as they were at first.
        alg::parallel_copy(before.data(), count, triangles.data());
        turn_crease_edges(points, away, triangles, mesh, distance, voxel, held);
        if (job.IsCancelled()) return false;
        if (round > 0) {  // only what has changed
            near.resize(triangles.size());
            alg::parallel_for(count, [&](long i) {
                const auto& [a, b, c] = triangles[i];
                // A held corner may have moved, and a turned edge changes the corners; other
                // triangles are as they were in the last round.
                near[i] = held[a] | held[b] | held[c] | (triangles[i] != last[i]);
            });
        }
        alg::parallel_for(static_cast<long>(points.size()), [&](long i) { placed[i] = frame.leave(points[i]); });
        // The first round builds the tree; later ones derive it from the previous tree.
        tree = round == 0 ? rtree::triangles(placed, triangles) : tree.moved(placed, triangles);
        const std::vector<int> crossing = xMeshLibrary::FindCrossingTriangles(placed, triangles, tree, near, job);
        if (job.IsCancelled()) return false;
        std::atomic<bool> any = !crossing.empty();
        const auto mark = [&](const triangle_ids& t) {
            for (const long long id : t) std::atomic_ref(wrong[id]).store(1, std::memory_order_relaxed);
        };
        for (const int t : crossing) mark(triangles[t]);
        constexpr int Enough = 3;  // a last few folds would only move on along the crease
        alg::parallel_for(round < Enough ? count : 0, [&](long i) {
            if (!is_folded(triangles[i])) return;
            any.store(true, std::memory_order_relaxed);
            mark(triangles[i]);
        });
        if (!any) return true;
        any = false;
        alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
            // The exchange comes first so that the mark is cleared for held points as well;
            // otherwise it would linger into the next round.
            if (!std::exchange(wrong[i], 0) || held[i]) return;
            // Starts from the place in plain and not from the current one, as the search needs a
            // point on a voxel edge.
            points[i] = along_its_edge(plain[i]);
            held[i] = 1;
            any.store(true, std::memory_order_relaxed);
        });
        // Each round that gets past this has held at least one more point, so there can't be
        // endless rounds.
        if (!any) return true;
    }
}

}  // namespace ml::voxel
