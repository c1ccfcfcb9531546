#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"

/// Closed polylines; the last point isn't the first again.
namespace ml::crest {

float closed_length(std::span<const vec3f> curve);
/// The mean of its points.
vec3d middle_of(std::span<const vec3f> curve);
/// The index of its point nearest to a place.
std::size_t nearest_on(std::span<const vec3f> curve, const vec3f& place);
/// The same curve with points at equal distances, near `spacing`; three at least. Empty for a curve without length.
std::vector<vec3f> resample_closed(std::span<const vec3f> curve, float spacing);
/// What each of the values at 0 ... half steps to either side counts for the value at 0 of a parabola through all of
/// them. Those far out count less.
std::vector<double> parabola_weights(int half);
/// Lays a parabola through the `half` neighbours to each side of every point. Unlike a mean it leaves round curves as
/// wide as they are.
std::vector<vec3f> smooth_closed(std::span<const vec3f> curve, int half);
/// How much of it runs against its way around its middle.
float length_backwards(std::span<const vec3f> curve);
/// A round curve through the stops.
std::vector<vec3f> spline_through(std::span<const vec3f> stops);

}  // namespace ml::crest
