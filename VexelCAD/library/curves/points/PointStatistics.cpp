/*
 * Measures point sets and curves through float views of their points. Sums run in double through
 * sum_of, so that many small terms don't lose precision, and are narrowed to float at the end.
 * Sets with too few points are caught before the divisions.
 */
#include "VexelCAD/library/curves/points/PointStatistics.h"

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/rtree.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;
using ml::alg::sum_of;
using ml::vtk::range::points;

long Count(std::span<const vec3f> all) {
    return static_cast<long>(all.size());
}

}  // namespace

double PointsBoundsAndCenter(vtkPoints* set, double* center, double* bounds) {
    const auto all = points(set);
    if (all.empty()) return 0;
    xMathLibrary::ComputeBounds(bounds, all[0].data(), Count(all));
    double diagonal2 = 0;
    for (int axis = 0; axis < 3; ++axis) {
        const double low = bounds[2 * axis], high = bounds[2 * axis + 1];
        center[axis] = (low + high) / 2;
        diagonal2 += (high - low) * (high - low);
    }
    // A box of 2 by 3 by 6 has a squared diagonal of 49 and gives 3.5, the radius of the sphere
    // around it.
    return std::sqrt(diagonal2) / 2;
}

bool PointsCenterAndRadii(vtkPoints* set, float* center, float& mean, float* smallest) {
    // The centre must be there before `radius` reads it. The zeros are set ahead of the early
    // return, so that they hold for an empty set.
    PointsCenter(set, center);
    mean = 0;
    if (smallest) *smallest = 0;
    const auto all = points(set);
    if (all.empty()) return false;
    const auto radius = [&](long i) { return std::hypot(all[i].x - center[0], all[i].y - center[1]); };
    mean = static_cast<float>(sum_of<double>(Count(all), radius) / static_cast<double>(all.size()));
    if (smallest) *smallest = ml::alg::lowest_score<float>(Count(all), radius).score;
    return true;
}

float PointsRadiiByCenter(vtkPoints* set, bool largest) {
    const auto all = points(set);
    if (all.size() < 3) return 0;
    vec3f center;
    PointsCenter(set, center.data());
    const auto radius = [&](long i) { return distance(all[i], center); };
    if (largest) {
        // The farthest point is the one with the lowest negated radius; its id then gives the
        // radius itself.
        const long id = ml::alg::lowest_score<float>(Count(all), [&](long i) { return -radius(i); }).id;
        return id < 0 ? 0 : radius(id);
    }
    return static_cast<float>(sum_of<double>(Count(all), radius) / static_cast<double>(all.size()));
}

float LoopLength(vtkPoints* set, bool closed) {
    const auto all = points(set);
    if (all.size() < 2) return 0;
    // n points have n - 1 pieces between them, and i + 1 stays in range. For a unit square of four
    // points that is 3, and closing it makes 4. If the curve repeats its first point already,
    // closing adds nothing.
    const double open = sum_of<double>(Count(all) - 1, [&](long i) { return distance(all[i], all[i + 1]); });
    return static_cast<float>(open + (closed ? distance(all.back(), all.front()) : 0));
}

float MeanDistanceBetweenEquallyResampledPoints(vtkPoints* a, vtkPoints* b) {
    const auto p = points(a), q = points(b);
    if (p.empty() || p.size() != q.size()) return 0;
    return static_cast<float>(sum_of<double>(Count(p), [&](long i) { return distance(p[i], q[i]); }) /
                              static_cast<double>(p.size()));
}

// Not symmetric: parts of the reference that no query point is near don't raise the mean, so
// swapping the sets can change the result.
float MeanDistanceBetweenPoints(vtkPoints* reference, vtkPoints* queries) {
    const auto all = points(queries);
    const ml::rtree::points tree(points(reference));
    if (all.empty() || tree.empty()) return 0;
    return static_cast<float>(
        sum_of<double>(Count(all), [&](long i) { return std::sqrt(tree.closest(all[i]).distance2); }) /
        static_cast<double>(all.size()));
}

}  // namespace xMeshLibrary
