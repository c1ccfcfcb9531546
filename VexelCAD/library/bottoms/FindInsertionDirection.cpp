#include <cmath>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/bottoms/FindLeast.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

namespace {

/// For each triangle, how much more it counts when it overhangs. A large tooth of a bridge must not buy its ease with
/// an undercut on a small one. Beside the margin there may be a little of the root, which is no wall.
std::vector<double> WeighOverhangs(xPolyData* prepared) {
    const auto triangles = prepared->Triangles();
    std::vector<double> weights(triangles.size(), 0);
    if (prepared->GetNumberOfRegions() < 2) return weights;
    constexpr float Edge = 0.5f;
    constexpr double Weight = 1000;
    const auto points = prepared->Points();
    std::vector<std::pair<int, int>> rim;
    xMeshLibrary::BoundaryEdges(prepared, rim);
    std::vector<vec3f> margin;
    for (const auto& [a, b] : rim) margin.push_back(points[a]);
    const ml::rtree::points tree(margin);
    ml::alg::parallel_for(static_cast<long>(weights.size()), [&](long i) {
        if (margin.empty() || tree.closest(points[triangles[i][0]]).distance2 > Edge * Edge) weights[i] = Weight;
    });
    return weights;
}

}  // namespace

vec3d FindLeast(vec3d best, const std::function<double(const vec3d& direction)>& cost, Job& job) {
    double least = cost(best);
    for (double step = 0.2; step > 1e-3 && !job.IsCancelled();) {
        const vec3d side = normalized(cross(best, std::abs(best.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0)));
        const vec3d other = cross(best, side);
        vec3d next = best;
        for (int k = 0; k < 8; ++k) {
            const double turn = k * M_PI / 4;
            const vec3d d = normalized(best + (side * std::cos(turn) + other * std::sin(turn)) * step);
            if (const double now = cost(d); now < least) {
                least = now;
                next = d;
            }
        }
        if (next == best) step /= 2;
        best = next;
    }
    return best;
}

/// Walls steeper than a technician's taper count against a direction, overhanging ones the more. So the best direction
/// lies amid all those that are free of undercuts, and not at their edge.
Result<vec3f> FindInsertionDirection(xPolyData* prepared, const vec3f& start, Job& job) {
    if (!prepared || !prepared->HasPointsPolys())
        return Fail(Failure::Kind::BadInput, "There is no prepared tooth within the margin line.");
    const auto points = prepared->Points();
    std::vector<vec3d> areas;
    vec3d sum;
    for (const auto& [a, b, c] : prepared->Triangles()) {
        areas.push_back(cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a])));
        sum += areas.back();
    }
    vec3d best = length(start) > 0 ? normalized(vec3d(start)) : normalized(sum);
    if (length(start) > 0 && dot(best, sum) > 0) best = normalized(best + normalized(sum));
    if (!(length(best) > 0)) return Fail(Failure::Kind::BadInput, "The prepared tooth has no direction.");

    const double taper = std::sin(10 * M_PI / 180);
    const std::vector<double> overhang = WeighOverhangs(prepared);
    const auto cost = [&](const vec3d& d) {
        return ml::alg::parallel_reduce(
            static_cast<long>(areas.size()), 0.,
            [&](long begin, long end, double value) {
                for (long i = begin; i < end; ++i) {
                    const double size = length(areas[i]), rise = dot(areas[i], d), short_by = taper * size - rise;
                    if (short_by > 0) value += short_by * short_by / size;
                    if (rise < 0) value += overhang[i] * rise * rise / size;
                }
                return value;
            },
            std::plus<>());
    };
    best = FindLeast(best, cost, job);
    if (job.IsCancelled()) return Cancelled();
    return vec3f(best);
}

}  // namespace crowns
