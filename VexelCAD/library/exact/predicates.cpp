/*
 * Finds each sign in plain doubles first, and again with expansions when the value is too near
 * zero for its rounding error. The quick way settles the clear cases at little cost. Only the
 * exact way can return 0.
 */
#include "VexelCAD/library/exact/predicates.h"
#include "VexelCAD/library/exact/expansion.h"

namespace ml::exact {
namespace {

constexpr double Half = 1.1102230246251565e-16;  // half of the last place of 1
// Each bound, times the summed sizes of the terms, is more than rounding can add up to. It belongs
// to the very steps used below: with the arithmetic in another order it would have to be derived
// anew.
constexpr double Bound2D = (3 + 16 * Half) * Half;
constexpr double Bound3D = (7 + 56 * Half) * Half;
constexpr double BoundCircle = (10 + 96 * Half) * Half;

int SignOf(double a) {
    return (a > 0) - (a < 0);
}

// x1 * y2 - y1 * x2
Expansion<16> Cross(const Expansion<2>& x1, const Expansion<2>& y1, const Expansion<2>& x2, const Expansion<2>& y2) {
    return x1 * y2 - y1 * x2;
}

}  // namespace

int Orient2D(const double a[2], const double b[2], const double c[2]) {
    const double left = (a[0] - c[0]) * (b[1] - c[1]), right = (a[1] - c[1]) * (b[0] - c[0]);
    const double det = left - right;
    // Has to be a strict comparison: when left and right are both 0 it reads 0 > 0, and the exact
    // way decides.
    if (std::abs(det) > Bound2D * (std::abs(left) + std::abs(right))) return SignOf(det);
    return Cross(Difference(a[0], c[0]), Difference(a[1], c[1]), Difference(b[0], c[0]), Difference(b[1], c[1])).Sign();
}

int Orient3D(const double a[3], const double b[3], const double c[3], const double d[3]) {
    double u[3], v[3], w[3];
    for (int i = 0; i < 3; ++i) {
        u[i] = a[i] - d[i];
        v[i] = b[i] - d[i];
        w[i] = c[i] - d[i];
    }
    const double vw1 = v[0] * w[1], vw2 = w[0] * v[1], wu1 = w[0] * u[1], wu2 = u[0] * w[1], uv1 = u[0] * v[1],
                 uv2 = v[0] * u[1];
    const double det = u[2] * (vw1 - vw2) + v[2] * (wu1 - wu2) + w[2] * (uv1 - uv2);
    const double size = std::abs(u[2]) * (std::abs(vw1) + std::abs(vw2)) +
                        std::abs(v[2]) * (std::abs(wu1) + std::abs(wu2)) +
                        std::abs(w[2]) * (std::abs(uv1) + std::abs(uv2));
    // The determinant is positive on the side away from the normal, hence the minus here and
    // below. For a = (0, 0, 0), b = (1, 0, 0), c = (0, 1, 0) and d = (0, 0, 1) it is -1, and the
    // answer +1.
    if (std::abs(det) > Bound3D * size) return -SignOf(det);

    // The differences are taken again from the inputs, as u, v and w may be rounded already.
    Expansion<2> U[3], V[3], W[3];
    for (int i = 0; i < 3; ++i) {
        U[i] = Difference(a[i], d[i]);
        V[i] = Difference(b[i], d[i]);
        W[i] = Difference(c[i], d[i]);
    }
    return -(Cross(V[0], V[1], W[0], W[1]) * U[2] + Cross(W[0], W[1], U[0], U[1]) * V[2] +
             Cross(U[0], U[1], V[0], V[1]) * W[2])
                .Sign();
}

int InCircle(const double a[2], const double b[2], const double c[2], const double d[2]) {
    const double ax = a[0] - d[0], ay = a[1] - d[1], bx = b[0] - d[0], by = b[1] - d[1], cx = c[0] - d[0],
                 cy = c[1] - d[1];
    const double bc1 = bx * cy, bc2 = cx * by, ca1 = cx * ay, ca2 = ax * cy, ab1 = ax * by, ab2 = bx * ay;
    const double al = ax * ax + ay * ay, bl = bx * bx + by * by, cl = cx * cx + cy * cy;
    // With a, b, c at (1, 0), (0, 1), (-1, 0) and d in the origin this is 1 + 0 + 1 = 2, so d lies
    // inside.
    const double det = al * (bc1 - bc2) + bl * (ca1 - ca2) + cl * (ab1 - ab2);
    const double size = al * (std::abs(bc1) + std::abs(bc2)) + bl * (std::abs(ca1) + std::abs(ca2)) +
                        cl * (std::abs(ab1) + std::abs(ab2));
    if (std::abs(det) > BoundCircle * size) return SignOf(det);

    const Expansion<2> AX = Difference(a[0], d[0]), AY = Difference(a[1], d[1]), BX = Difference(b[0], d[0]),
                       BY = Difference(b[1], d[1]), CX = Difference(c[0], d[0]), CY = Difference(c[1], d[1]);
    // The type of this sum has room for 1536 parts, which takes about 12 kB of stack.
    return (Cross(BX, BY, CX, CY) * (AX * AX + AY * AY) + Cross(CX, CY, AX, AY) * (BX * BX + BY * BY) +
            Cross(AX, AY, BX, BY) * (CX * CX + CY * CY))
        .Sign();
}

}  // namespace ml::exact
