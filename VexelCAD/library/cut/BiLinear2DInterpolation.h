#pragma once

#include <algorithm>
#include <cmath>

namespace xMathLibrary {

/// The value of an image of one slice at the x and y of `point`, between its samples. On the outermost samples, outside
/// them and on lines of samples it is the nearest sample. Origin and spacing are in x and y, and `increments` are the
/// steps from one sample to the next.
template <class T>
T BiLinear2DInterpolation(const float* point, const T* samples, const double* origin, const double* spacing,
                          const int* dimensions, const long long* increments) {
    double at[2], floor[2];
    bool between = true;
    for (int axis = 0; axis < 2; ++axis) {
        at[axis] = (point[axis] - origin[axis]) / spacing[axis];
        floor[axis] = std::floor(at[axis]);
        between = between && at[axis] > 0 && at[axis] < dimensions[axis] - 1 && at[axis] != floor[axis];
    }
    const auto sample = [&](double x, double y) {
        return samples[static_cast<long long>(x) * increments[0] + static_cast<long long>(y) * increments[1]];
    };
    if (!between) {
        const auto nearest = [&](int axis) { return std::clamp(std::round(at[axis]), 0.0, dimensions[axis] - 1.0); };
        return sample(nearest(0), nearest(1));
    }
    const double x = at[0] - floor[0], y = at[1] - floor[1];
    const auto column = [&](double at) { return sample(at, floor[1]) * (1 - y) + sample(at, floor[1] + 1) * y; };
    return static_cast<T>(column(floor[0]) * (1 - x) + column(floor[0] + 1) * x);
}

}  // namespace xMathLibrary
