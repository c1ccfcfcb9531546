/*
 * Arithmetic on three doubles, used for positions, steps and directions alike; `Length` is built
 * on `Dot`, and nothing here checks for zero lengths.
 */
#pragma once

#include <array>
#include <cmath>

using Vec = std::array<double, 3>;

inline Vec operator+(const Vec& a, const Vec& b) {
    return {a[0] + b[0], a[1] + b[1], a[2] + b[2]};
}
inline Vec operator-(const Vec& a, const Vec& b) {
    return {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
}
inline Vec operator*(const Vec& a, double s) {
    return {a[0] * s, a[1] * s, a[2] * s};
}
inline double Dot(const Vec& a, const Vec& b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
inline double Length(const Vec& a) {
    return std::sqrt(Dot(a, a));
}
/* Order matters: swapping the arguments turns the result round. X with Y gives Z. */
inline Vec Cross(const Vec& a, const Vec& b) {
    return {a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
}
