#pragma once

namespace xMathLibrary {

/// The circle through three points of three values each. False, and nothing is written, when they lie on a line.
template <class T>
bool FitCircle(const T* p1, const T* p2, const T* p3, T& radius, T* center);

}  // namespace xMathLibrary
