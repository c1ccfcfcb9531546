/*
 * Gives a curve that rises and falls along an axis an offset that rises and falls with it. The
 * work is done on copies in a frame where the axis is z. There the flat offset is made first, then
 * both loops are aligned and resampled in turn until their points correspond, and only then are
 * heights read from one loop and written to the other, stretch by stretch. The input curve is
 * reordered together with its copy, so that an index means the same place in both.
 */
#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/math/Arrays.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;
using ml::vtk::range::points;
constexpr float Up[3] = {0, 0, 1};

/// Makes both curves turn the same way and start where they are closest. `follower` goes along with the first.
void Align(vtkPoints* a, vtkPoints* follower, vtkPoints* b) {
    // `done[0].second` tells that `a` was turned round. The follower must keep the order of `a`
    // index by index, so it is turned too and then shifted by the same `inA`.
    const auto done = CheckPointsOrientationAndShift({a, b}, nullptr, Up, nullptr, false, false, true, true);
    if (done[0].second) ReversePoints(follower, true);
    const auto [inA, inB] = FindClosestPairBetweenPoints(a, b);
    ShiftPoints(a, inA);
    ShiftPoints(follower, inA);
    ShiftPoints(b, inB);
}

/// Places that divide the curve into equal parts by length, beginning with its start.
std::vector<long> SplitPoints(std::span<const vec3f> curve, int parts) {
    if (static_cast<int>(curve.size()) < parts) return {};
    double length = distance(curve.back(), curve.front()), done = 0;
    for (std::size_t i = 1; i < curve.size(); ++i) length += distance(curve[i], curve[i - 1]);
    std::vector<long> places{0};
    // The length includes the closing edge. A unit square in 2 parts has length 4 and a mark at 2:
    // the corners at 1 and 2 do not pass it, the one at 3 does, which gives the places 0 and 3. A
    // point adds one place at most, so there can be fewer places than parts.
    for (std::size_t i = 1; i < curve.size() && length > 0; ++i) {
        done += distance(curve[i], curve[i - 1]);
        if (done > length / parts * static_cast<double>(places.size())) places.push_back(static_cast<long>(i));
    }
    return places;
}

/// The point of `other` that faces point i of the curve.
long Across(std::span<const vec3f> curve, long i, vtkPoints* other) {
    const long count = static_cast<long>(curve.size());
    // The chord between both neighbours, wrapping round at the ends, stands for the curve's
    // direction. Turned left by 90 degrees, (1, 0) becomes (0, 1).
    const vec3f along = curve[(i + 1) % count] - curve[(i + count - 1) % count];
    const vec3f across = normalized(vec3f(-along.y, along.x, 0));
    return FindClosestPointOnLine(other, curve[i].data(), across.data(), Up);
}

/// The length in the plane from the start of a stretch to each of its points, as parts of the whole.
std::vector<float> Parts(std::span<const vec3f> stretch) {
    std::vector<float> parts{0};
    // Heights stay out of the length, because one loop is still flat while the other is not.
    // Points at x = 0, 1 and 4 give 0, 0.25 and 1.
    for (std::size_t i = 1; i < stretch.size(); ++i)
        parts.push_back(parts.back() + std::hypot(stretch[i].x - stretch[i - 1].x, stretch[i].y - stretch[i - 1].y));
    const float whole = parts.back();
    for (float& part : parts) part = whole > 0 ? part / whole : 0;
    return parts;
}

/// Writes the heights of one stretch to another, at the same parts of their length.
void CarryHeights(std::span<const vec3f> from, std::span<const vec3f> to, float* heights) {
    const std::vector<float> known = Parts(from), wanted = Parts(to);
    // Both lists rise, so k only moves forward. With known parts 0, 0.5 and 1, a wanted 0.75 stops
    // at k = 2 with s = 0.5, halfway between the last two heights.
    std::size_t k = 1;
    for (std::size_t i = 0; i < to.size(); ++i) {
        while (k + 1 < known.size() && known[k] < wanted[i]) ++k;
        if (from.size() < 2) {
            heights[i] = from[0].z;
            continue;
        }
        const float step = known[k] - known[k - 1];
        const float s = step > 0 ? std::clamp((wanted[i] - known[k - 1]) / step, 0.f, 1.f) : 0;
        heights[i] = from[k - 1].z + s * (from[k].z - from[k - 1].z);
    }
}

std::vector<float> HeightsFor(vtkPoints* result, std::span<const vec3f> curve, int splitCount) {
    const auto all = points(result);
    std::vector<float> heights(all.size());
    std::vector<long> here = SplitPoints(curve, std::max(splitCount, 1) + 1), there;
    // A curve with fewer points than parts has no places to pair, and the result stays flat at 0.
    if (here.empty()) return heights;
    for (const long i : here) there.push_back(i == 0 ? 0 : Across(curve, i, result));
    here.push_back(static_cast<long>(curve.size()) - 1);
    there.push_back(static_cast<long>(all.size()) - 1);
    // Neighbouring stretches share their end point, which the later one writes last. A stretch is
    // carried over only if its ends on the result were found and are in order; otherwise its
    // heights keep their 0.
    for (std::size_t s = 1; s < here.size(); ++s)
        if (there[s - 1] >= 0 && there[s] >= there[s - 1])
            CarryHeights(curve.subspan(here[s - 1], here[s] - here[s - 1] + 1),
                         all.subspan(there[s - 1], there[s] - there[s - 1] + 1), heights.data() + there[s - 1]);
    return heights;
}

}  // namespace

void CurveOffsetInAxisPlane(vtkPoints* curve, vtkPoints* result, float offset, const float* axis, bool matchPoints,
                            int smoothWindow, int smoothIterations, int splitCount) {
    constexpr int Rounds = 4;  // to settle which points correspond
    if (!curve || !result || curve->GetNumberOfPoints() < 3) return;
    const bool isClosed = IsFirstPointDuplicated(curve);
    // `curve` itself only changes its order; its heights are read in the frame of the axis.
    vtkNew<vtkPoints> seen, beside;
    vtkNew<vtkTransform> frame;
    PointsCenterAxis2ZeroZTransformation(curve, axis, frame);
    RemoveLastPointIfDuplicated(curve);
    CopyPoints(curve, seen);
    TransformPoints(seen, frame, false);
    CopyPoints(seen, beside);
    CurveOffset(beside, Up, offset, 10000, 0.001f);
    const bool isThere = beside->GetNumberOfPoints() > 2;
    if (isThere) {
        xArrayLibrary::SetLastComponentOfArray3DToZero(GetPointsBuffer(beside), beside->GetNumberOfPoints());
        // Resampling moves the points of `beside`, which can change the closest pair, so aligning
        // and resampling alternate.
        for (int round = 0; round < Rounds; ++round) {
            Align(seen, curve, beside);
            PointsClosedEquallyResampled(seen, beside);
        }
        Align(seen, curve, beside);
        std::vector<float> heights = HeightsFor(beside, points(seen), splitCount);
        const long long count = static_cast<long long>(heights.size());
        xArrayLibrary::GaussianSmoothArray(heights.data(), count, smoothWindow, smoothIterations,
                                           (smoothWindow + 1) / 2);
        xArrayLibrary::SetLastComponentOfArray3D(heights.data(), GetPointsBuffer(beside), count);
        // The heights are written before this step, so that they travel with the points when these
        // change places.
        if (matchPoints)
            PointsClosedEquallyResampled(seen, beside);
        else
            Align(seen, curve, beside);
        TransformPoints(beside, frame, true);
        if (isClosed) DuplicateFirstPoint(beside);
        CopyPoints(beside, result);
    }
    // Done outside the branch, so that the curve gets its closing point back even when the offset
    // left nothing. It is added last because a shift would leave an earlier copy in the wrong
    // place.
    if (isClosed) DuplicateFirstPoint(curve);
}

}  // namespace xMeshLibrary
