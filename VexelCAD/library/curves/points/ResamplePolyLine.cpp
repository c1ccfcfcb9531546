/*
 * Makes new points on curves and smooths existing ones. For resampling, an
 * xPolyLineInterpolationBase is built from a curve, and Evaluate fills the output at parameters
 * the caller picks, evenly spaced or taken from another curve. Smoothing replaces values by the
 * mean of a window of neighbours, which wraps round for closed curves and leaves the ends alone
 * for open ones.
 */
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"

#include "VexelCAD/library/curves/points/xPolyLineInterpolationBase.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;

/// `parameter(i)` tells where point i lies on the curve.
template <class Parameter>
void Evaluate(const xPolyLineInterpolationBase& curve, long count, vtkPoints* out, Parameter&& parameter) {
    vec3f start;
    curve.Evaluate(0.f, start.data());
    // The type is set before the size, because VTK starts a new, empty array when the type
    // changes. In PointsEquallyResampled `out` is the set the curve was built from, so the curve
    // must not need those points any more.
    out->SetDataTypeToFloat();
    out->SetNumberOfPoints(count);
    const auto all = ml::vtk::range::points(out);
    ml::alg::parallel_for(count, [&](long i) {
        all[i] = start;  // a curve of one point has no others
        curve.Evaluate(parameter(i), all[i].data());
    });
    out->Modified();
}

bool IsEmpty(vtkPoints* points) {
    return !points || points->GetNumberOfPoints() == 0;
}

}  // namespace

void SamplePolyLine(vtkPoints* points, int count, vtkPoints* out, bool closed) {
    if (IsEmpty(points) || !out || count < 1) return;
    // A copy, so that the closing point doesn't end up in the caller's curve.
    vtkNew<vtkPoints> curve;
    CopyPoints(points, curve);
    if (closed) DuplicateFirstPointIfNotDuplicated(curve);
    // Five points get 0, 0.25, 0.5, 0.75 and 1. The maximum avoids a division by zero for a single
    // point, which lands on the start.
    const float last = static_cast<float>(std::max(1, count - 1));
    Evaluate(xPolyLineInterpolationBase(curve), count, out, [&](long i) { return static_cast<float>(i) / last; });
}

void PointsEquallyResampled(vtkPoints* reference, vtkPoints* target, bool angular, const float* axis,
                            const float* center) {
    if (IsEmpty(reference) || IsEmpty(target)) return;
    const xPolyLineInterpolationBase from(reference, angular, axis, center), to(target, angular, axis, center);
    Evaluate(to, from.GetNumberOfPoints(), target, [&](long i) {
        float t;
        from.Evaluate(i, t);
        return t;
    });
}

void PointsClosedEquallyResampled(vtkPoints* reference, vtkPoints* target, bool angular, const float* axis,
                                  const float* center) {
    if (IsEmpty(reference) || IsEmpty(target)) return;
    const bool closedReference = DuplicateFirstPointIfNotDuplicated(reference);
    // When both are the same set it is closed already, and the added point must be removed only
    // once. Resampling gives the target the closed reference's count, so a target that got a
    // closing point loses one again: a reference of 4 becomes 5, and the target ends with 4.
    const bool closedTarget = reference == target ? false : DuplicateFirstPointIfNotDuplicated(target);
    PointsEquallyResampled(reference, target, angular, axis, center);
    if (closedReference) RemoveLastPoint(reference);
    if (closedTarget) RemoveLastPoint(target);
}

void SmoothPointsAlongAxis(vtkPoints* points, const float* axis, int halfWidth, int iterations) {
    const auto all = ml::vtk::range::points(points);
    const long count = static_cast<long>(all.size());
    const vec3f up = normalized(vec3f(axis));
    // The index below adds `count` just once, so a window may not reach back farther than that.
    if (count == 0 || halfWidth < 0 || count < halfWidth) return;
    std::vector<float> heights(count), before;
    for (long i = 0; i < count; ++i) heights[i] = dot(all[i], up);
    const std::vector<float> original = heights;
    for (int pass = 0; pass < iterations; ++pass) {
        before = heights;
        for (long i = 0; i < count; ++i) {
            double sum = 0;
            // With 8 points and a half width of 2, the window of point 0 starts at -2, which wraps
            // to 6. Reading from `before` keeps heights already smoothed in this pass out of the
            // sum.
            for (long k = i - halfWidth; k <= i + halfWidth; ++k) sum += before[(k + count) % count];
            heights[i] = static_cast<float>(sum / (2 * halfWidth + 1));
        }
    }
    // Moves each point by the change in its height alone, so its position across the axis stays.
    for (long i = 0; i < count; ++i) all[i] += up * (heights[i] - original[i]);
}

void SmoothPointsOpen(float* points, long long count, int halfWidth, int iterations) {
    if (!points || halfWidth < 1 || count <= 2LL * halfWidth) return;
    auto* const all = reinterpret_cast<vec3f*>(points);
    std::vector<vec3f> before(count);
    for (int pass = 0; pass < iterations; ++pass) {
        std::copy_n(all, count, before.begin());
        // Counts windows, not points: `first` is where one starts, and its middle is written. With
        // 10 points and a half width of 2 there are 6 windows, which move points 2 to 7. The copy
        // made for each pass lets them run in parallel.
        ml::alg::parallel_for(static_cast<long>(count) - 2 * halfWidth, [&](long first) {
            vec3f sum;
            for (long k = first; k <= first + 2 * halfWidth; ++k) sum += before[k];
            all[first + halfWidth] = sum / static_cast<float>(2 * halfWidth + 1);
        });
    }
}

void SmoothPointsOpen(vtkPoints* points, int halfWidth, int iterations) {
    if (points) SmoothPointsOpen(GetPointsBuffer(points), points->GetNumberOfPoints(), halfWidth, iterations);
}

}  // namespace xMeshLibrary
