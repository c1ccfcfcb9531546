#pragma once

#include <cmath>

namespace stllib::legacy {

/// Old files have measures with the noise of single precision, and some that are no numbers.
template <class T>
T Rounded(T value) {
    return std::isfinite(value) ? static_cast<T>(std::round(value * 1e4) / 1e4) : T{};
}

}  // namespace stllib::legacy
