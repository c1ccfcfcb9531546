/*
 * Maps any real coordinate into a box by folding it back and forth between the walls, with a
 * parabola near each wall, and maps a box point back to such a coordinate. Both directions depend
 * on the bend widths set at construction.
 */
#include "VexelCAD/library/optimise/bounds.h"

#include <algorithm>
#include <cmath>

namespace ml::optimise {

box::box(std::span<const double> lower, std::span<const double> upper) {
    for (std::size_t i = 0; i < lower.size(); ++i) {
        // At most half the side, so the two bends can't overlap: a side from 0 to 10 gets 0.05 and
        // 0.55.
        const double half = (upper[i] - lower[i]) / 2;
        m_sides.push_back({lower[i], upper[i], std::min(half, (1 + std::abs(lower[i])) / 20),
                           std::min(half, (1 + std::abs(upper[i])) / 20)});
    }
}

void box::inside(std::span<const double> free, std::span<double> out) const {
    for (std::size_t i = 0; i < m_sides.size(); ++i) {
        const auto& [lower, upper, low, high] = m_sides[i];
        // A side without width would make the period zero, and fmod would give NaN.
        if (!(lower < upper)) {
            out[i] = lower;
            continue;
        }
        // The box and its bends repeat as in two mirrors.
        const double start = lower - low, length = upper + high - start;
        double x = std::fmod(free[i] - start, 2 * length);
        // fmod keeps the sign of its first argument.
        if (x < 0) x += 2 * length;
        if (x > length) x = 2 * length - x;
        x += start;
        // The parabola meets the straight part with equal value and slope, and touches the wall
        // with slope zero.
        if (x < lower + low)
            x = lower + (x - start) * (x - start) / (4 * low);
        else if (x > upper - high)
            x = upper - (upper + high - x) * (upper + high - x) / (4 * high);
        out[i] = std::clamp(x, lower, upper);
    }
}

std::vector<double> box::outside(std::span<const double> point) const {
    std::vector<double> free(point.begin(), point.end());
    for (std::size_t i = 0; i < m_sides.size(); ++i) {
        const auto& [lower, upper, low, high] = m_sides[i];
        // Inverts the parabola; the max keeps rounding from giving sqrt a negative number.
        if (free[i] < lower + low)
            free[i] = lower - low + 2 * std::sqrt(low * std::max(free[i] - lower, 0.0));
        else if (free[i] > upper - high)
            free[i] = upper + high - 2 * std::sqrt(high * std::max(upper - free[i], 0.0));
    }
    return free;
}

}  // namespace ml::optimise
