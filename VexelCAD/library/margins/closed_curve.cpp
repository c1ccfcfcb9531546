/*
 * Measures, resamples and smooths closed polylines. Indices wrap around instead of the first point
 * being repeated. The smoothing counts in points and not in millimetres, so its reach is even
 * along the curve only when the points are evenly spaced, as resample_closed leaves them.
 */
#include "VexelCAD/library/margins/closed_curve.h"

#include <algorithm>

#include "VexelCAD/library/curves/splines/SampleSpline.h"

namespace ml::crest {

float closed_length(std::span<const vec3f> curve) {
    float length = 0;
    for (std::size_t i = 0; i < curve.size(); ++i) length += distance(curve[i], curve[(i + 1) % curve.size()]);
    return length;
}

vec3d middle_of(std::span<const vec3f> curve) {
    vec3d middle;
    for (const vec3f& p : curve) middle += vec3d(p) / static_cast<double>(curve.size());
    return middle;
}

std::size_t nearest_on(std::span<const vec3f> curve, const vec3f& place) {
    const auto nearer = [&](const vec3f& a, const vec3f& b) { return distance2(a, place) < distance2(b, place); };
    return std::min_element(curve.begin(), curve.end(), nearer) - curve.begin();
}

std::vector<vec3f> resample_closed(std::span<const vec3f> curve, float spacing) {
    const float length = closed_length(curve);
    // Also catches an empty curve, before anything is indexed.
    if (!(length > 0)) return {};
    // The spacing gives way so that a whole number fits: 10.04 mm at 0.1 mm makes 100 points,
    // 0.1004 mm apart.
    const int count = std::max(3, static_cast<int>(std::lround(length / spacing)));
    std::vector<vec3f> samples;
    samples.reserve(count);
    float passed = 0;
    std::size_t i = 0;
    for (int k = 0; k < count; ++k) {
        const float at = length * static_cast<float>(k) / static_cast<float>(count);
        float piece = distance(curve[i], curve[(i + 1) % curve.size()]);
        // `i` and `passed` carry on from sample to sample, so the curve is walked once. The bound
        // on `i` holds the last samples in the closing piece when rounding pushes `at` beyond its
        // end.
        while (passed + piece < at && i + 1 < curve.size()) {
            passed += piece;
            ++i;
            piece = distance(curve[i], curve[(i + 1) % curve.size()]);
        }
        const float t = piece > 0 ? std::min(1.f, (at - passed) / piece) : 0;
        samples.push_back(curve[i] + (curve[(i + 1) % curve.size()] - curve[i]) * t);
    }
    return samples;
}

// Solves the weighted least squares fit for its value at 0; odd powers cancel because the window
// is symmetric. For half = 2 the weights are about 0.524, 0.317 and -0.079. Counting both sides
// they add up to 1, and the negative outer ones keep a bend from being flattened. `half` has to be
// at least 1, or the divisor is zero.
std::vector<double> parabola_weights(int half) {
    std::vector<double> weights(half + 1);
    double s0 = 0, s2 = 0, s4 = 0;
    const auto bell = [&](int k) { return 1 - std::pow(k / (half + 1.), 2); };
    for (int k = -half; k <= half; ++k) s0 += bell(k), s2 += bell(k) * k * k, s4 += bell(k) * k * k * k * k;
    for (int k = 0; k <= half; ++k) weights[k] = bell(k) * (s4 - s2 * k * k) / (s0 * s4 - s2 * s2);
    return weights;
}

std::vector<vec3f> smooth_closed(std::span<const vec3f> curve, int half) {
    const int count = static_cast<int>(curve.size());
    // Keeps the window from meeting itself: of 5 points it reaches at most 2 to each side.
    half = std::min(half, (count - 1) / 2);
    // Through three points the parabola is exact and would return the middle one unchanged.
    if (half < 2) return {curve.begin(), curve.end()};
    const std::vector<double> weights = parabola_weights(half);
    std::vector<vec3f> smooth;
    smooth.reserve(count);
    for (int i = 0; i < count; ++i) {
        vec3d sum = vec3d(curve[i]) * weights[0];
        for (int k = 1; k <= half; ++k)
            sum += (vec3d(curve[(i + k) % count]) + vec3d(curve[(i - k + count) % count])) * weights[k];
        smooth.emplace_back(sum);
    }
    return smooth;
}

float length_backwards(std::span<const vec3f> curve) {
    const std::size_t count = curve.size();
    const vec3f middle(middle_of(curve));
    vec3f axis;
    // The sum shows which way the curve turns as a whole. A piece whose own product points against
    // it runs backwards.
    for (std::size_t i = 0; i < count; ++i) axis += cross(curve[i] - middle, curve[(i + 1) % count] - middle);
    float length = 0;
    for (std::size_t i = 0; i < count; ++i) {
        const vec3f &from = curve[i], &to = curve[(i + 1) % count];
        if (dot(cross(from - middle, to - middle), axis) < 0) length += distance(from, to);
    }
    return length;
}

std::vector<vec3f> spline_through(std::span<const vec3f> stops) {
    constexpr int SamplesPerPiece = 12;
    // The number of samples grows with the stops: 4 of them give 48.
    return xMeshLibrary::SampleSpline(stops, SamplesPerPiece * static_cast<int>(stops.size()), true, SplineKochanek,
                                      false);
}

}  // namespace ml::crest
