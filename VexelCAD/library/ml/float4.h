/*
 * Does arithmetic on four lanes at once, with SSE or with plain vector operations that give the
 * same results for the masks of comparisons. `box_distances` fits the `distances` argument of
 * bvh::search_nearest; limits must then be squared as well.
 */
#pragma once

#include "VexelCAD/library/ml/bvh.h"

#ifdef __SSE__
#include <xmmintrin.h>
#endif

/// Four numbers or points at a time, for the insides of search trees.
namespace ml {

using float4 = bvh::float4;

#ifdef __SSE__
inline float4 min4(float4 a, float4 b) {
    return _mm_min_ps(a, b);
}
inline float4 max4(float4 a, float4 b) {
    return _mm_max_ps(a, b);
}
inline bool any(bvh::int4 test) {
    // Looks at the sign bits alone, so lanes must be 0 or -1, as comparisons leave them.
    return _mm_movemask_ps(reinterpret_cast<__m128>(test)) != 0;
}
#else
inline float4 min4(float4 a, float4 b) {
    return a < b ? a : b;
}
inline float4 max4(float4 a, float4 b) {
    return a > b ? a : b;
}
inline bool any(bvh::int4 test) {
    return (test[0] | test[1] | test[2] | test[3]) != 0;
}
#endif
// A NaN lane becomes 0, because max4 then returns its second argument.
inline float4 clamp01(float4 a) {
    return min4(max4(a, float4{}), float4{1, 1, 1, 1});
}

struct vec3x4 {
    float4 x, y, z;
    friend vec3x4 operator-(const vec3x4& a, const vec3x4& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend vec3x4 operator-(const vec3x4& a, const vec3f& b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
    friend vec3x4 operator+(const vec3x4& a, const vec3x4& b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
    friend vec3x4 operator*(const vec3x4& a, float4 s) { return {a.x * s, a.y * s, a.z * s}; }
    vec3f operator[](int lane) const { return {x[lane], y[lane], z[lane]}; }
    void set(int lane, const vec3f& p) {
        x[lane] = p.x;
        y[lane] = p.y;
        z[lane] = p.z;
    }
};
inline float4 dot(const vec3x4& a, const vec3x4& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

/// Squared distances from a point to the four boxes of a node.
struct box_distances {
    vec3f q;
    float4 operator()(const bvh::node& n) const {
        float4 sum{};
        for (int axis = 0; axis < 3; ++axis) {
            const float at = q[axis];
            // Negative inside the box's extent, hence the zero. For an extent from 2 to 5, a point
            // at 7 gives max(-5, 2) = 2, and one at 3 gives max(-1, -2), raised to 0.
            const float4 gap = max4(max4(n.min[axis] - at, at - n.max[axis]), float4{});
            sum += gap * gap;
        }
        return sum;
    }
};

}  // namespace ml
