#pragma once

/// Arrays of elements that are runs of values, such as points of three floats. For float and unsigned char values.
namespace xArrayLibrary {

/// Rotates the order so that element `shift` comes first. Only 0 < shift < count changes anything.
template <class T>
void ShiftArrayND(T* data, long long shift, long long count, long long components);
/// Reverses the order; with `keepFirst` that of all elements behind the first.
template <class T>
void ReverseArrayND(T* data, long long count, long long components, bool keepFirst);

/// Flattens points onto z = 0.
void SetLastComponentOfArray3DToZero(float* data, long long count);
/// Writes one height to the z of each point.
void SetLastComponentOfArray3D(const float* heights, float* points, long long count);
/// Smooths a closed row of values `iterations` times, each with its `radius` neighbours on both sides.
void GaussianSmoothArray(float* data, long long count, int radius, int iterations, int sigma);

}  // namespace xArrayLibrary
