#pragma once

namespace ml {

/// On the smooth curve through four values or places, part `t` of the way from `b` to `c`.
template <class T>
T between(const T& a, const T& b, const T& c, const T& d, double t) {
    return b + 0.5 * t * (c - a + t * (2. * a - 5. * b + 4. * c - d + t * (3. * (b - c) + d - a)));
}

}  // namespace ml
