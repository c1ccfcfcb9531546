/*
 * Resamples a curve piece by piece, so that its point numbers match those of a reference. First
 * each reference point gets its nearest curve point, and the distances between them are smoothed.
 * Their minima then cut both curves into pieces, and each piece of the curve is filled through a
 * spline with as many points as the reference has there. The result replaces the curve's points at
 * the very end.
 */
#include "VexelCAD/library/curves/on_surface/ResampleByDistance.h"

#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/curves/splines/xParametricSpline.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3f;

/// For each reference point the nearest one of the curve, among those with about the same number.
std::vector<int> NearestIds(std::span<const vec3f> reference, std::span<const vec3f> curve) {
    constexpr int Around = 40;
    const int last = static_cast<int>(curve.size()) - 1;
    std::vector<int> nearest;
    for (int i = 0; i < static_cast<int>(reference.size()); ++i) {
        // Also holds when the reference has far more points: the search then starts at the curve's
        // last one. For i = 100 and a curve of 120 points it covers 60 to 119.
        int best = std::clamp(i - Around, 0, last);
        for (int k = best; k <= std::min(i + Around - 1, last); ++k)
            if (distance2(reference[i], curve[k]) < distance2(reference[i], curve[best])) best = k;
        nearest.push_back(best);
    }
    return nearest;
}

/// Where the distance has its lowest points, at least four places apart.
std::vector<int> Minima(const std::vector<float>& distances) {
    constexpr int Apart = 4;
    std::vector<int> chosen, found;
    int last = 0;
    for (int i = 1; i + 1 < static_cast<int>(distances.size()); ++i) {
        if (distances[i] < distances[i - 1] && distances[i] < distances[i + 1]) found.push_back(i);
        // Minima are gathered until the next choice is due, then the lowest wins. With minima at 3
        // and 5, nothing is chosen at 3, and at 5 the lower of the two is.
        if (found.empty() || i - last <= Apart) continue;
        chosen.push_back(
            *std::min_element(found.begin(), found.end(), [&](int a, int b) { return distances[a] < distances[b]; }));
        found.clear();
        last = i;
    }
    return chosen;
}

/// Appends `count` points spread along the given ones.
void Spread(const std::vector<vec3f>& along, int count, std::vector<vec3f>& out) {
    vtkNew<vtkPoints> points;
    ml::write_points(along, points);
    vtkNew<xParametricSpline> spline;
    spline->SetSplineInterpolator(SplineKochanekPerPoint);
    spline->SetPoints(points);
    // Runs from 0 to 1 with both ends, so `count` has to be at least 2; the caller sees to that.
    for (int i = 0; i < count; ++i)
        spline->Evaluate(static_cast<float>(i) / static_cast<float>(count - 1), out.emplace_back().data());
}

}  // namespace

void PointsUnequallyOnDistanceResampled(vtkPoints* reference, vtkPoints* curve) {
    constexpr std::size_t Least = 10;
    const auto wanted = ml::vtk::range::points(reference), given = ml::vtk::range::points(curve);
    if (wanted.size() < Least || given.size() < Least) return;
    const std::vector<int> nearest = NearestIds(wanted, given);
    std::vector<vec3f> profile;
    for (std::size_t i = 0; i < wanted.size(); ++i)
        profile.emplace_back(distance(wanted[i], given[nearest[i]]), 0.f, 0.f);
    // The distances travel as x coordinates, because the smoothing works on points.
    SmoothPoints(profile[0].data(), static_cast<long long>(profile.size()), 2, 3, false, false);
    std::vector<float> distances;
    for (const vec3f& p : profile) distances.push_back(p.x);

    std::vector<int> stops = Minima(distances);
    // Brings the total to the reference's number. Stops at 30 and 70 of 100 give pieces of 30, 40
    // and 30 points. A minimum is at most the last but one index, so the last piece has two points
    // or more.
    stops.push_back(static_cast<int>(wanted.size()));
    std::vector<vec3f> result;
    int from = 0;
    for (const int stop : stops) {
        const int count = stop - static_cast<int>(result.size());
        const int to = nearest[std::min<std::size_t>(stop, wanted.size() - 1)];
        if (count > 1) {
            // The curve can stand still where the reference goes on.
            const int last = std::max(from + 1, to);
            Spread({given.begin() + from, given.begin() + last}, count, result);
        }
        // Nearest numbers may run backwards, but the pieces may not, or parts of the curve would
        // come twice.
        from = std::max(from, to);
    }
    ml::write_points(result, curve);
}

}  // namespace xMeshLibrary
