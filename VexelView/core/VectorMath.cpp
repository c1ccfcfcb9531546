/*
 * Does arithmetic, products, lengths and scaling on vectors held in plain arrays of doubles. The
 * forms without an output pass their first vector as the output of the longer ones, which works
 * because each component is read before it is written. Cross needs the old components throughout,
 * so it collects its results first. Vectors shorter than a small limit are left unscaled, which
 * avoids dividing by zero.
 */
#include "VexelView/core/VectorMath.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace planner {

static constexpr double Tiny = 1e-6;

double GetRadiansFromDeg(double degrees) {
    return degrees * std::numbers::pi / 180;
}
double GetDegFromRadians(double radians) {
    return radians * 180 / std::numbers::pi;
}
int Signum(double x) {
    // The comparisons count as 0 or 1: -3 gives 0 - 1 = -1, while zero and NaN give 0.
    return (x > 0) - (x < 0);
}
double ArcTan2(double y, double x) {
    return std::atan2(y, x);
}
bool IsEqual(double a, double b) {
    // The limit is absolute, so large coordinates get no extra room for rounding.
    return std::abs(a - b) <= Tiny;
}
bool IsEqual(const double* a, const double* b) {
    return IsEqual(a[0], b[0]) && IsEqual(a[1], b[1]) && IsEqual(a[2], b[2]);
}

void setVector(const double* from, double* to) {
    std::copy_n(from, 3, to);
}
void addVector(const double* a, const double* b, double* out) {
    for (int i = 0; i < 3; ++i) out[i] = a[i] + b[i];
}
void subtractVector(const double* a, const double* b, double* out) {
    for (int i = 0; i < 3; ++i) out[i] = a[i] - b[i];
}
void multiplyVector(const double* v, double factor, double* out) {
    for (int i = 0; i < 3; ++i) out[i] = v[i] * factor;
}
void addVector(double* a, const double* b) {
    addVector(a, b, a);
}
void subtractVector(double* a, const double* b) {
    subtractVector(a, b, a);
}
void multiplyVector(double* v, double factor) {
    multiplyVector(v, factor, v);
}

double ScalarProd(const double* a, const double* b) {
    return a[0] * b[0] + a[1] * b[1] + a[2] * b[2];
}
double ScalarProd2D(const double* a, const double* b) {
    return a[0] * b[0] + a[1] * b[1];
}
double ScalarProdABS(const double* a, const double* b) {
    return std::abs(a[0] * b[0]) + std::abs(a[1] * b[1]) + std::abs(a[2] * b[2]);
}

static void Cross(const double* a, const double* b, double* out) {
    const double x = a[1] * b[2] - a[2] * b[1], y = a[2] * b[0] - a[0] * b[2], z = a[0] * b[1] - a[1] * b[0];
    out[0] = x, out[1] = y, out[2] = z;
}

void VectorProd(const double* a, const double* b, double* out) {
    Cross(a, b, out);
    // Nearly parallel or tiny vectors give a shorter product. It stays short, so callers can
    // recognise the case by its Norm.
    if (const double length = Norm(out); length > 1e-5) multiplyVector(out, 1 / length);
}

double Norm(const double* v) {
    return std::hypot(v[0], v[1], v[2]);
}
double Norm2(const double* v) {
    return std::hypot(v[0], v[1]);
}

double MAX_Norm(const double* v, int& index) {
    index = 0;
    for (int i = 1; i < 3; ++i) {
        // The comparison is strict: of equal components the first keeps the index.
        if (std::abs(v[i]) > std::abs(v[index])) index = i;
    }
    return std::abs(v[index]);
}
double MIN_Norm(const double* v, int& index) {
    index = 0;
    for (int i = 1; i < 3; ++i) {
        if (std::abs(v[i]) < std::abs(v[index])) index = i;
    }
    return std::abs(v[index]);
}

bool Normalize(double* v) {
    const double length = Norm(v);
    // Written as a negation so that a NaN length fails too.
    if (!(length >= Tiny)) return false;
    for (int i = 0; i < 3; ++i) v[i] /= length;
    return true;
}
bool Normalize2(double* v) {
    const double length = Norm2(v);
    // Unlike in Normalize, a length of exactly 1e-6 fails.
    if (!(length > Tiny)) return false;
    v[0] /= length, v[1] /= length;
    return true;
}

double Distance(const double* a, const double* b) {
    return std::hypot(a[0] - b[0], a[1] - b[1], a[2] - b[2]);
}
double Distance2D(const double* a, const double* b) {
    return std::hypot(a[0] - b[0], a[1] - b[1]);
}

}  // namespace planner
