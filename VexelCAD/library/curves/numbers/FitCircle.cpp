/*
 * Builds the circle from cross products of two sides that leave p1, and refuses points whose
 * triangle has no measurable area.
 */
#include "VexelCAD/library/curves/numbers/FitCircle.h"

#include <limits>

#include "VexelCAD/library/ml/vec3.h"

namespace xMathLibrary {

template <class T>
bool FitCircle(const T* p1, const T* p2, const T* p3, T& radius, T* center) {
    using vec = ml::vec3<T>;
    // From one corner, so that a small circle far from the origin stays exact.
    const vec o(p1), a = vec(p2) - o, b = vec(p3) - o, normal = cross(a, b);
    const T area2 = length2(normal);
    // Negated so that an undefined area is refused too, before anything is written.
    if (!(std::sqrt(area2) >= std::numeric_limits<T>::epsilon()) || !std::isfinite(area2)) return false;
    // Corners (0,0,0), (2,0,0) and (0,2,0) give area2 = 16 and out = (1,1,0).
    const vec out = (cross(normal, a) * length2(b) + cross(b, normal) * length2(a)) / (2 * area2);
    radius = length(out);
    std::copy_n((o + out).data(), 3, center);
    return true;
}
template bool FitCircle(const float*, const float*, const float*, float&, float*);
template bool FitCircle(const double*, const double*, const double*, double&, double*);

}  // namespace xMathLibrary
