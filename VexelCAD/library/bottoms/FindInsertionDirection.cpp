#include <cmath>

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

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
    const auto cost = [&](const vec3d& d) {
        return ml::alg::parallel_reduce(
            static_cast<long>(areas.size()), 0.,
            [&](long begin, long end, double value) {
                for (long i = begin; i < end; ++i) {
                    const double size = length(areas[i]), short_by = taper * size - dot(areas[i], d);
                    if (short_by > 0) value += short_by * short_by / size;
                }
                return value;
            },
            std::plus<>());
    };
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
    if (job.IsCancelled()) return Cancelled();
    return vec3f(best);
}

}  // namespace crowns
