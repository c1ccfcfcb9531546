/*
 * Shoots a cone of rays from each point into the body and makes one thickness of the distances at
 * which they arrive. The cone is built once around z and turned to the normal of each point.
 * Thickness() then drops distances far from the median and averages the rest, with more weight on
 * rays near the axis. Points are worked on in parallel blocks, and a cancel gives a failure
 * instead of half a result.
 */
#include "VexelCAD/library/fit/WallThickness.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;

namespace {

/// Directions spread evenly over a cone around z, its axis first.
std::vector<vec3d> Cone(int count, double angle) {
    count = std::max(count, 1);
    std::vector<vec3d> directions;
    for (int i = 0; i < count; ++i) {
        constexpr double GoldenAngle = 2.39996322972865332;
        // Even steps in z give even areas on a sphere. For 90 degrees z goes from 1 to 0.707,
        // while the golden angle turns each ray away from the one before. A single ray is the
        // axis.
        const double z = 1 + i / std::max(count - 1., 1.) * (std::cos(angle / 2) - 1);
        const double r = std::sqrt(std::max(1 - z * z, 0.));
        directions.emplace_back(std::cos(i * GoldenAngle) * r, std::sin(i * GoldenAngle) * r, z);
    }
    return directions;
}

struct hit {
    double distance, weight;
};

/// The mean of the distances near the median, since some rays pass into other parts of the body.
double Thickness(std::vector<hit>& hits) {
    const auto middle = hits.begin() + static_cast<long>(hits.size() / 2);
    const auto nearer = [](const hit& a, const hit& b) { return a.distance < b.distance; };
    std::nth_element(hits.begin(), middle, hits.end(), nearer);
    double median = middle->distance;
    // For an even number the median lies between two hits; nth_element has left the lower of them
    // somewhere before `middle`.
    if (hits.size() % 2 == 0) median = (median + std::max_element(hits.begin(), middle, nearer)->distance) / 2;
    double mean = 0, spread = 0, sum = 0, weights = 0;
    for (const hit& h : hits) mean += h.distance / static_cast<double>(hits.size());
    for (const hit& h : hits) spread += (h.distance - mean) * (h.distance - mean) / static_cast<double>(hits.size());
    // The small addition keeps equal distances in despite rounding. For 1, 1, 1 and 9 the mean is
    // 3 and the spread 3.46, so 9 is dropped and the result is 1.
    spread = std::sqrt(spread) + 1e-6;
    for (const hit& h : hits)
        if (std::abs(h.distance - median) <= spread) {
            sum += h.distance * h.weight;
            weights += h.weight;
        }
    return weights > 0 ? sum / weights : median;
}

}  // namespace

Result<std::vector<float>> xMeshLibrary::WallThickness(xPolyData* mesh, const ThicknessOptions& options, Job& job) {
    if (!mesh || !mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The object has no surface.");
    const xPolyDataPtr surface = MakePolyData();  // whose normals are its own
    // The normals are computed on a shallow copy, so that the caller's mesh keeps its own.
    surface->ShallowCopy(mesh);
    surface->ComputeNormals(false);
    const auto points = surface->Points();
    const auto* const normals = reinterpret_cast<const ml::vec3f*>(surface->GetPointNormalsPointer());
    const auto tree = mesh->polygon_tree();
    const std::vector<vec3d> cone = Cone(options.rays, options.cone * M_PI / 180);
    const long count = static_cast<long>(points.size());
    std::vector<float> thickness(points.size());
    std::atomic<long> done = 0;
    ml::alg::parallel_blocks(count, 64, [&](long begin, long end) {
        std::vector<hit> hits;
        for (long i = begin; i < end && !job.IsCancelled(); ++i) {
            const vec3d p(points[i]), n = normalized(vec3d(normals[i]));
            // The helper axis must not be parallel to the normal, or the cross product would
            // vanish.
            const vec3d u = normalized(cross(n, std::abs(n.x) < 0.7 ? vec3d(1, 0, 0) : vec3d(0, 1, 0)));
            const vec3d v = cross(n, u);
            hits.clear();
            for (const vec3d& d : cone) {
                constexpr double Inside = 0.01;  // the surface around the point doesn't count
                const vec3d way = u * d.x + v * d.y + n * d.z;
                // The rays start just below the surface, but the distance is taken from the point
                // itself. The weight falls from 1 on the axis to 0.75 at 45 degrees.
                const auto found = tree->first_hit({p - way * Inside, -way}, 0, options.most);
                if (found) hits.push_back({length(found.point - p), 1 - std::acos(std::min(d.z, 1.)) / M_PI});
            }
            // Where no ray arrives, the wall is thicker than they are long.
            thickness[i] = hits.empty() ? options.most : std::min(options.most, static_cast<float>(Thickness(hits)));
        }
        job.Report(static_cast<double>(done += end - begin) / static_cast<double>(count));
    });
    if (job.IsCancelled()) return Cancelled();
    return thickness;
}
