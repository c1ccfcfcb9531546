/*
 * Measures angles and turns vectors and points about an axis. GetRotationMatrix builds a
 * right-handed matrix, but RotateVectorCopy multiplies by its transpose and so turns the other
 * way. The GetAngle that takes an axis counts in that same sense, so its result suits RotatePoint.
 */
#include <algorithm>
#include <cmath>
#include <numbers>

#include "VexelView/core/VectorMath.h"

namespace planner {

double GetAngle(const double* a, const double* b) {
    // Rounding can carry the product past 1, where acos gives NaN.
    return std::acos(std::clamp(ScalarProd(a, b), -1.0, 1.0));
}

double GetAngle(const double* a, const double* b, const double* normal) {
    double cross[3];
    VectorProd(a, b, cross);
    return ScalarProd(cross, normal) < 0 ? -GetAngle(a, b) : GetAngle(a, b);
}

double GetAngle(const double* p, const double* q, const double* centre, const double* axis) {
    double u[3], v[3];
    subtractVector(p, centre, u);
    subtractVector(q, centre, v);
    const double lengths = Norm(u) * Norm(v);
    if (lengths < 1e-12) return 0;
    const double cross[3] = {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
    // The arcsine folds wide turns back: 120 degrees read as 60.
    const double angle = std::asin(std::clamp(Norm(cross) / lengths, 0.0, 1.0));
    int main = 0;
    MAX_Norm(axis, main);
    // In a right-handed turn the cross product follows the axis, which counts as negative.
    return cross[main] * axis[main] > 0 ? -angle : angle;
}

void GetRotationMatrix(double* axis, double angle, double* matrix) {
    if (!Normalize(axis)) return;
    const double c = std::cos(angle), s = std::sin(angle), t = 1 - c;
    const double x = axis[0], y = axis[1], z = axis[2];
    const double rows[12] = {t * x * x + c,     t * x * y - s * z, t * x * z + s * y, 0,
                             t * x * y + s * z, t * y * y + c,     t * y * z - s * x, 0,
                             t * x * z - s * y, t * y * z + s * x, t * z * z + c,     0};
    std::copy_n(rows, 12, matrix);
}

void RotateVectorCopy(const double* v, const double* m, double* out) {
    // Reads the matrix by columns: 90 degrees about z take (1, 0, 0) to (0, -1, 0).
    const double turned[3] = {m[0] * v[0] + m[4] * v[1] + m[8] * v[2], m[1] * v[0] + m[5] * v[1] + m[9] * v[2],
                              m[2] * v[0] + m[6] * v[1] + m[10] * v[2]};
    setVector(turned, out);
    Normalize(out);
}

void RotateVector(double* v, const double* matrix) {
    RotateVectorCopy(v, matrix, v);
}

void RotatePoint(const double* point, double angle, double* axis, double* centre, double* out) {
    double arm[3], matrix[12];
    subtractVector(point, centre, arm);
    // RotateVector returns length 1, so the length is kept and put back. With too short an axis
    // the point isn't turned.
    const double length = Norm(arm);
    if (Normalize(axis)) {
        GetRotationMatrix(axis, angle, matrix);
        RotateVector(arm, matrix);
        multiplyVector(arm, length);
    }
    addVector(centre, arm, out ? out : centre);
}

}  // namespace planner
