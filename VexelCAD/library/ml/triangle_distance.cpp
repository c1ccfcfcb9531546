/*
 * Gives the squared distance between two triangles. It first tests whether an edge of either
 * pierces the other, since crossing triangles can have all other measures above 0. If none does,
 * the answer is the least of six corner-to-triangle and nine edge-to-edge distances.
 */
#include "VexelCAD/library/ml/triangle_distance.h"

#include <algorithm>
#include <limits>

#include "VexelCAD/library/ml/triangle.h"

namespace ml::geom {
namespace {

double SegmentDistance2(const vec3d& p, const vec3d& pEnd, const vec3d& q, const vec3d& qEnd) {
    const vec3d d1 = pEnd - p, d2 = qEnd - q, r = p - q;
    const double a = length2(d1), e = length2(d2), f = dot(d2, r), c = dot(d1, r), b = dot(d1, d2);
    const double den = a * e - b * b;
    // Near-parallel or zero-length segments start at s = 0; the bound scales with a * e, so units
    // don't matter.
    double s = a > 0 && den > 1e-14 * a * e ? std::clamp((b * f - c * e) / den, 0., 1.) : 0;
    double t = e > 0 ? (b * s + f) / e : 0;
    // A clamped t moves the nearest place on the first segment, so s is found again for it.
    if (t < 0 || t > 1 || e <= 0) {
        t = std::clamp(t, 0., 1.);
        s = a > 0 ? std::clamp((b * t - c) / a, 0., 1.) : 0;
    }
    return distance2(p + d1 * s, q + d2 * t);
}

/// Whether an edge of p passes through the inside of q.
bool Pierces(const std::array<vec3d, 3>& p, const std::array<vec3d, 3>& q) {
    const vec3d n = cross(q[1] - q[0], q[2] - q[0]);
    for (int i = 0; i < 3; ++i) {
        const vec3d &a = p[i], &b = p[(i + 1) % 3];
        const double da = dot(n, a - q[0]), db = dot(n, b - q[0]);
        // An edge with both ends on one side is out, and so is a flat q, whose n is 0. Otherwise
        // da = 2 and db = -1 put x 2/3 along the edge.
        if ((da > 0) == (db > 0) || da == db) continue;
        const vec3d x = a + (b - a) * (da / (da - db));
        bool inside = true;
        for (int k = 0; k < 3 && inside; ++k) inside = dot(n, cross(q[(k + 1) % 3] - q[k], x - q[k])) >= 0;
        if (inside) return true;
    }
    return false;
}

}  // namespace

double triangle_distance2(const std::array<vec3d, 3>& p, const std::array<vec3d, 3>& q) {
    if (Pierces(p, q) || Pierces(q, p)) return 0;
    double best = std::numeric_limits<double>::max();
    for (int i = 0; i < 3; ++i) {
        best = std::min(best, distance2(p[i], closest_point_on_triangle(p[i], q[0], q[1], q[2]).point));
        best = std::min(best, distance2(q[i], closest_point_on_triangle(q[i], p[0], p[1], p[2]).point));
        for (int k = 0; k < 3; ++k) best = std::min(best, SegmentDistance2(p[i], p[(i + 1) % 3], q[k], q[(k + 1) % 3]));
    }
    return best;
}

}  // namespace ml::geom
