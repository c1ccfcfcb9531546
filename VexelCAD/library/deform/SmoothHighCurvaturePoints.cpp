/*
 * Relaxes a triangle mesh only at its sharply bent points and close around them. Each round
 * measures the angle deficit at the points, gathers the sharp ones, grows that region by one or
 * two rings, and then moves its points part of the way towards their neighbours. The neighbour
 * tables are fetched once because only coordinates change, but the region is chosen afresh each
 * round from the moved points.
 */
#include <numbers>

#include "VexelCAD/library/deform/SmoothArrays.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/ranges.h"

namespace xMeshLibrary {

namespace {

constexpr int Passes = 7;

/// What the triangles around a point leave out of a full turn.
float AngleDeficit(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles,
                   std::span<const int> around, long at) {
    float sum = 0;
    for (const int t : around) {
        const ml::triangle_ids& ids = triangles[t];
        const int corner = ids[0] == at ? 0 : ids[1] == at ? 1 : 2;
        const ml::vec3f u = points[ids[(corner + 1) % 3]] - points[at], v = points[ids[(corner + 2) % 3]] - points[at];
        // Taking atan2 of the cross and dot products gives the angle without normalising the
        // edges; an edge of zero length adds 0.
        sum += std::atan2(ml::length(ml::cross(u, v)), ml::dot(u, v));
    }
    return 2 * std::numbers::pi_v<float> - sum;
}

/// Adds what lies next to the first `count` members and isn't marked yet.
void Grow(std::vector<int>& region, std::size_t from, std::size_t end, std::vector<bool>& marked,
          const ml::topology::id_lists& direct) {
    // `end` is fixed at the call, so members appended here aren't expanded in the same sweep.
    for (; from < end; ++from)
        for (const int j : direct[region[from]])
            if (!marked[j]) {
                marked[j] = true;
                region.push_back(j);
            }
}

}  // namespace

void SmoothHighCurvaturePoints(xPolyData* mesh, int iterations, float threshold, int rings) {
    if (!mesh || !mesh->HasPointsPolys() || iterations <= 0) return;
    const auto around = mesh->point_poly_connectivity();
    const auto direct = mesh->point_point_connectivity();
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    // A cube corner has three right angles and leaves out a quarter turn, so a threshold of 0.2
    // takes it and 0.3 doesn't.
    const float least = threshold * 2 * std::numbers::pi_v<float>;
    std::vector<ml::vec3f> moved;
    for (int round = 0; round < iterations; ++round) {
        const auto sharp = ml::alg::parallel_transform_if<int>(
            around->size(),
            [&](long i) { return AngleDeficit(points, triangles, (*around)[static_cast<int>(i)], i) > least; },
            [](long i) { return static_cast<int>(i); });
        std::vector<bool> marked(points.size());
        std::vector<int> region(sharp.begin(), sharp.end());
        for (const int i : region) marked[i] = true;
        Grow(region, 0, sharp.size(), marked, *direct);
        if (rings == 2) Grow(region, sharp.size(), region.size(), marked, *direct);
        moved.resize(region.size());
        for (int pass = 0; pass < Passes; ++pass) {
            // New positions wait in `moved` until the whole region is done, so each point reads
            // its neighbours as they were before the pass.
            ml::alg::parallel_for(static_cast<long>(region.size()), [&](long k) {
                moved[k] = xArrayLibrary::detail::relaxed(points.data(), region[k], (*direct)[region[k]], 1);
            });
            for (std::size_t k = 0; k < region.size(); ++k) points[region[k]] = moved[k];
        }
    }
    mesh->PointsModified();
}

}  // namespace xMeshLibrary
