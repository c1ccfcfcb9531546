/*
 * Solves small intersection problems by dot products, in plain arrays outside and vectors inside.
 * The rectangle test builds on two others: each edge of one rectangle is cut with the plane of the
 * other, and the cut counts if it also lies within that rectangle's sides. The remaining functions
 * stand alone. Results go to the caller's arrays, and the return value tells whether, or how, they
 * may be used.
 */
#include "VexelCAD/library/curves/numbers/Intersections.h"

#include <limits>

#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/ml/vec3.h"

namespace xMathLibrary {
namespace {

using ml::vec3d;
constexpr double Epsilon = std::numeric_limits<double>::epsilon();

void Write(const vec3d& v, double* out) {
    std::copy_n(v.data(), 3, out);
}

}  // namespace

bool GetLineIntersection(float p0x, float p0y, float p1x, float p1y, float p2x, float p2y, float p3x, float p3y,
                         float* out) {
    const float ax = p1x - p0x, ay = p1y - p0y, bx = p3x - p2x, by = p3y - p2y;
    const float denominator = ax * by - bx * ay;
    const float s = (ax * (p0y - p2y) - ay * (p0x - p2x)) / denominator;
    const float t = (bx * (p0y - p2y) - by * (p0x - p2x)) / denominator;
    // Parallel segments divide by zero, which makes s and t infinite or undefined; written this
    // way round, the test turns both away.
    if (!(s >= 0 && s <= 1 && t >= 0 && t <= 1)) return false;
    out[0] = p0x + t * ax;
    out[1] = p0y + t * ay;
    return true;
}

int Plane_Line_Intersect(const double* normal, const double* point, const double* a, const double* b, double* out) {
    const vec3d n(normal), p(point), from(a), to(b);
    // Positive when the end lies on the side the normal points away from, negative on the side it
    // points to.
    const double v = dot(n, p) - dot(n, from), w = dot(n, p) - dot(n, to);
    if (std::abs(v) < Epsilon) return Write(from, out), std::abs(w) < Epsilon ? 2 : 0;
    if (std::abs(w) < Epsilon) return Write(to, out), 0;
    const int side = v < 0 ? 1 : -1;
    const double length = distance(from, to);
    if (length < Epsilon) return Write(to, out), side;
    const vec3d unit = (to - from) / length;
    const double slope = dot(n, unit);
    if (std::abs(slope) < Epsilon) return -2;
    // With normal (0,0,1) through the origin, a = (0,0,3) and b = (0,0,1): v = -3, slope = -1, so
    // s = 3. The segment is 2 long, so the result is 1 and `out` the origin.
    const double s = v / slope;
    Write(from + s * unit, out);
    return s >= 0 && s <= length ? 0 : side;
}

int Point_Inside_Parallelogram(const double* corner, const double* a, const double* b, const double* x) {
    const vec3d o(corner), toA = vec3d(a) - o, toB = vec3d(b) - o, p = vec3d(x) - o;
    const double lengthA = length(toA), lengthB = length(toB);
    if (lengthA < Epsilon || lengthB < Epsilon) return 0;
    // Each side is measured on its own, so the sides have to meet at a right angle. The height of
    // x over the plane plays no part.
    const double alongA = dot(toA / lengthA, p), alongB = dot(toB / lengthB, p);
    return alongA >= 0 && alongA <= lengthA && alongB >= 0 && alongB <= lengthB;
}

int Rect_Rect_Intersect(const double (*r1)[3], const double (*r2)[3], double* out1, double* out2) {
    vec3d found[2];
    int count = 0;
    const auto test = [&](const double(*plane)[3], const double(*edges)[3]) {
        const vec3d o(plane[0]);
        const vec3d normal = normalized(cross(vec3d(plane[1]) - o, vec3d(plane[3]) - o));
        for (int i = 0; i < 4 && count < 2; ++i) {
            vec3d hit;
            // Only a real crossing counts: an edge that lies in the plane gives 2 and adds no
            // point.
            if (Plane_Line_Intersect(normal.data(), plane[0], edges[i], edges[(i + 1) % 4], hit.data()) == 0 &&
                Point_Inside_Parallelogram(plane[0], plane[1], plane[3], hit.data()))
                found[count++] = hit;
        }
    };
    test(r1, r2);
    // `count` carries over, so this adds just what the first call left open.
    test(r2, r1);
    if (count < 2) return 0;
    Write(found[0], out1);
    Write(found[1], out2);
    return 1;
}

template <class T>
bool TryRayPlaneIntersection(const T* normal, const T* point, const T* origin, const T* direction, T* out,
                             T tolerance) {
    if (!HasFiniteVector(normal) || !HasFiniteVector(point) || !HasFiniteVector(origin) ||
        !HasFiniteVector(direction) || !out)
        return false;
    using vec = ml::vec3<T>;
    const vec n(normal), o(origin), d(direction);
    const T nn = dot(n, n), dd = dot(d, d), slope = dot(n, d);
    if (!(nn > 0 && dd > 0) || !std::isfinite(nn) || !std::isfinite(dd) || !std::isfinite(slope)) return false;
    // The slope is the cosine times both lengths, so the tolerance is scaled by them instead of
    // normalizing the vectors.
    if (std::abs(slope) <= std::abs(tolerance) * std::sqrt(nn * dd)) return false;
    const T t = dot(n, vec(point) - o) / slope;
    if (!std::isfinite(t)) return false;
    const vec hit = o + t * d;
    std::copy_n(hit.data(), 3, out);
    // The hit can overflow even with a finite t, so `out` counts only when this returns true.
    return HasFiniteVector(out);
}
template bool TryRayPlaneIntersection(const float*, const float*, const float*, const float*, float*, float);
template bool TryRayPlaneIntersection(const double*, const double*, const double*, const double*, double*, double);

void GetEdgePoints(const double* direction, const double* point, const double* size, double* outMin, double* outMax) {
    const vec3d d(direction), o(point);
    double low = 0, high = 0;
    // Adds up the box corners that lie lowest and highest along the direction, which has to be a
    // unit vector. Direction (1,0,0), point (4,2,3) and a size of 10 along x give (0,2,3) and
    // (10,2,3).
    for (int axis = 0; axis < 3; ++axis) (d[axis] < 0 ? low : high) += d[axis] * size[axis];
    Write(o + (low - dot(d, o)) * d, outMin);
    Write(o + (high - dot(d, o)) * d, outMax);
}

}  // namespace xMathLibrary
