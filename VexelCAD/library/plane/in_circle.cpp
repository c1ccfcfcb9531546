/*
 * Tells on which side of the circle through a, b and c the point d lies: 1 for inside if a, b, c
 * turn left, -1 for outside, 0 for on it. A determinant with about twice the digits of a double
 * decides if it is clearly away from zero. Otherwise its sign is found exactly.
 */
#include "VexelCAD/library/plane/in_circle.h"

#include <array>
#include <cmath>

#include "VexelCAD/library/exact/expansion.h"
#include "VexelCAD/library/exact/predicates.h"

namespace ml::plane {
namespace {

using exact::Two;

/// Sums and products to about twice the digits of a double.
Two operator*(Two a, Two b) {
    const Two p = exact::Product(a.high, b.high);
    // The product of the two low parts is left out, as it lies below the digits that are kept.
    return exact::Sum(p.high, p.low + (a.high * b.low + a.low * b.high));
}
Two operator+(Two a, Two b) {
    const Two s = exact::Sum(a.high, b.high);
    return exact::Sum(s.high, s.low + (a.low + b.low));
}
Two operator-(Two a) {
    return {-a.high, -a.low};
}

exact::Expansion<4> cross(const std::array<double, 2>& a, const std::array<double, 2>& b) {
    return exact::Expansion<2>(exact::Product(a[0], b[1])) - exact::Expansion<2>(exact::Product(a[1], b[0]));
}
exact::Expansion<4> square(const std::array<double, 2>& a) {
    return exact::Expansion<2>(exact::Product(a[0], a[0])) + exact::Expansion<2>(exact::Product(a[1], a[1]));
}

}  // namespace

int careful_in_circle(const double a[2], const double b[2], const double c[2], const double d[2]) {
    std::array<std::array<Two, 2>, 3> v;
    std::array<double, 3> far{};
    bool whole = true;
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 2; ++k) {
            // Moves d to the origin. The low part is what the rounded difference lost; whole
            // remains true if none of the six lost anything.
            v[i][k] = exact::Sum((i == 0 ? a : i == 1 ? b : c)[k], -d[k]);
            far[i] += std::abs(v[i][k].high);
            whole &= v[i][k].low == 0;
        }
    Two det{0, 0};
    for (int i = 0; i < 3; ++i) {
        const auto &p = v[i], &q = v[(i + 1) % 3], &r = v[(i + 2) % 3];
        det = det + (p[0] * p[0] + p[1] * p[1]) * (q[0] * r[1] + -(q[1] * r[0]));
    }
    // Each term of the determinant is at most about the product of the three sizes times one of
    // them, so the error is measured by these sizes and not by the result, which may have
    // cancelled. With sizes of 1 the doubt is 3e-29.
    const double doubt = 1e-29 * (far[0] * far[1] * far[2]) * (far[0] + far[1] + far[2]);
    if (det.high > doubt) return 1;
    if (det.high < -doubt) return -1;
    // The high parts alone would describe slightly different points, so the exact way starts again
    // from the given coordinates.
    if (!whole) return exact::InCircle(a, b, c, d);
    // The differences are exact, which keeps the numbers short.
    std::array<std::array<double, 2>, 3> w;
    for (int i = 0; i < 3; ++i) w[i] = {v[i][0].high, v[i][1].high};
    // Points that really lie on one circle get here, and the sum is then exactly 0.
    return (square(w[0]) * cross(w[1], w[2]) + square(w[1]) * cross(w[2], w[0]) + square(w[2]) * cross(w[0], w[1]))
        .Sign();
}

}  // namespace ml::plane
