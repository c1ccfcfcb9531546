#pragma once

#include <algorithm>
#include <cmath>

#include "testing/phantom/truth.h"

namespace phantom {

struct Vec {
    double x = 0, y = 0, z = 0;

    Vec() = default;
    constexpr Vec(double x, double y, double z) : x(x), y(y), z(z) {}
    Vec(const Point& p) : x(p[0]), y(p[1]), z(p[2]) {}
    operator Point() const { return {x, y, z}; }
};

inline Vec operator+(Vec a, Vec b) {
    return {a.x + b.x, a.y + b.y, a.z + b.z};
}
inline Vec operator-(Vec a, Vec b) {
    return {a.x - b.x, a.y - b.y, a.z - b.z};
}
inline Vec operator*(Vec a, double f) {
    return {a.x * f, a.y * f, a.z * f};
}
inline double Dot(Vec a, Vec b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
inline Vec Cross(Vec a, Vec b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
inline double Length(Vec a) {
    return std::sqrt(Dot(a, a));
}
inline Vec Unit(Vec a) {
    return a * (1 / std::max(Length(a), 1e-12));
}

inline double Mix(double a, double b, double t) {
    return a + (b - a) * t;
}
/// 0 below `from`, 1 above `to`, smooth between.
inline double Step(double from, double to, double x) {
    const double t = std::clamp((x - from) / (to - from), 0.0, 1.0);
    return t * t * (3 - 2 * t);
}
inline double Square(double x) {
    return x * x;
}

/// Catmull-Rom spline from `b` to `c`.
inline double Spline(double a, double b, double c, double d, double t) {
    return b + 0.5 * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a)));
}

/// As std::hypot, without its care for overflow, which costs more than all the rest.
inline double Hypot(double a, double b) {
    return std::sqrt(a * a + b * b);
}

/// Minimum and maximum of two distances with a rounding of about `k`.
inline double SmoothMin(double a, double b, double k) {
    const double h = std::max(k - std::abs(a - b), 0.0);
    return std::min(a, b) - h * h / (4 * k);
}
inline double SmoothMax(double a, double b, double k) {
    return -SmoothMin(-a, -b, k);
}

/// First-order distance to an ellipsoid around the origin.
inline double Ellipsoid(Vec p, Vec radii) {
    const Vec q{p.x / radii.x, p.y / radii.y, p.z / radii.z};
    const double k = Length(q);
    const double g = Length({q.x / radii.x, q.y / radii.y, q.z / radii.z});
    return g < 1e-9 ? -std::min({radii.x, radii.y, radii.z}) : k * (k - 1) / g;
}

/// Distance to the hull of two balls.
inline double Capsule(Vec p, Vec a, Vec b, double ra, double rb) {
    const Vec ab = b - a, ap = p - a;
    const double t = std::clamp(Dot(ap, ab) / Dot(ab, ab), 0.0, 1.0);
    return Length(ap - ab * t) - Mix(ra, rb, t);
}

/// Distance to a cylinder with flat ends.
inline double Cylinder(Vec p, Vec a, Vec b, double r) {
    const Vec axis = Unit(b - a), middle = (a + b) * 0.5;
    const double along = Dot(p - middle, axis), half = Length(b - a) / 2;
    const double out = Length(p - middle - axis * along) - r, over = std::abs(along) - half;
    return std::min(std::max(out, over), 0.0) + Hypot(std::max(out, 0.0), std::max(over, 0.0));
}

}  // namespace phantom
