/*
 * Holds three coordinates and does arithmetic on them component by component. Binary +, - and *
 * work on a copy through the compound assignments, and lengths and distances all come down to
 * `dot`.
 */
#pragma once

#include <cmath>
#include <cstddef>

namespace ml {

/// Three coordinates in a row, laid out like the triples of a point array.
template <class T>
struct vec3 {
    T x{}, y{}, z{};

    constexpr vec3() = default;
    constexpr vec3(T x_, T y_, T z_) : x(x_), y(y_), z(z_) {}
    // Explicit, so a loss of digits from double to float shows at the call.
    template <class U>
    constexpr explicit vec3(const vec3<U>& v)
        : x(static_cast<T>(v.x)), y(static_cast<T>(v.y)), z(static_cast<T>(v.z)) {}
    template <class U>
    constexpr explicit vec3(const U* v) : x(static_cast<T>(v[0])), y(static_cast<T>(v[1])), z(static_cast<T>(v[2])) {}

    // Axis 0 is x, 1 is y, and whatever else gives z, with no range check.
    constexpr T& operator[](std::size_t axis) { return axis == 0 ? x : axis == 1 ? y : z; }
    constexpr const T& operator[](std::size_t axis) const { return axis == 0 ? x : axis == 1 ? y : z; }
    /// For functions that take three values in a row.
    T* data() { return &x; }
    // Stepping from x to y and z needs the three to stay adjacent and in this order.
    const T* data() const { return &x; }

    constexpr vec3& operator+=(const vec3& b) { return x += b.x, y += b.y, z += b.z, *this; }
    constexpr vec3& operator-=(const vec3& b) { return x -= b.x, y -= b.y, z -= b.z, *this; }
    constexpr vec3& operator*=(T s) { return x *= s, y *= s, z *= s, *this; }
    friend constexpr vec3 operator+(vec3 a, const vec3& b) { return a += b; }
    friend constexpr vec3 operator-(vec3 a, const vec3& b) { return a -= b; }
    friend constexpr vec3 operator*(vec3 a, T s) { return a *= s; }
    friend constexpr vec3 operator*(T s, vec3 a) { return a *= s; }
    friend constexpr vec3 operator/(vec3 a, T s) { return {a.x / s, a.y / s, a.z / s}; }
    friend constexpr vec3 operator-(const vec3& a) { return {-a.x, -a.y, -a.z}; }
    // Exact, without tolerance: +0 equals -0, and a NaN coordinate makes a vector unequal even to
    // itself.
    friend constexpr bool operator==(const vec3&, const vec3&) = default;
};

using vec3f = vec3<float>;
using vec3d = vec3<double>;

template <class T>
constexpr T dot(const vec3<T>& a, const vec3<T>& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}
template <class T>
constexpr vec3<T> cross(const vec3<T>& a, const vec3<T>& b) {
    // Right-handed: (1, 0, 0) and (0, 1, 0) give (0, 0, 1); swapped operands flip the sign.
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
template <class T>
constexpr T length2(const vec3<T>& a) {
    return dot(a, a);
}
template <class T>
T length(const vec3<T>& a) {
    return std::sqrt(dot(a, a));
}
template <class T>
constexpr T distance2(const vec3<T>& a, const vec3<T>& b) {
    return length2(a - b);
}
template <class T>
T distance(const vec3<T>& a, const vec3<T>& b) {
    return length(a - b);
}
/// The unit vector; a zero vector stays zero.
template <class T>
vec3<T> normalized(const vec3<T>& a) {
    const T l = length(a);
    // Without the test a zero vector would be divided by 0 and become NaN.
    return l == T(0) ? a : a / l;
}

}  // namespace ml
