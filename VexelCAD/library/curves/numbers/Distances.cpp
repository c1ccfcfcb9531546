/*
 * Computes closest places on segments, polygons and endless lines. Distance2Polygon runs
 * DistanceToLine over the edges and keeps the smallest result, while both DistanceBetweenLines
 * versions share ClosestOnLines and differ in tolerance and in returning a squared or a plain
 * distance.
 */
#include "VexelCAD/library/curves/numbers/Distances.h"

#include <limits>

#include "VexelCAD/library/ml/vec3.h"

namespace xMathLibrary {
namespace {

template <class T>
using vec = ml::vec3<T>;

template <class T>
void Write(const vec<T>& v, T* out) {
    std::copy_n(v.data(), 3, out);
}

template <class T>
struct Closest {
    // The gap runs from the place on the second line to the place on the first; t1 and t2 are in
    // units of the lines' own direction vectors.
    T determinant, t1, t2;
    vec<T> gap;
};

template <class T>
Closest<T> ClosestOnLines(const T* l0, const T* l1, const T* m0, const T* m1, double tolerance, T* closest1,
                          T* closest2) {
    const vec<T> u = vec<T>(l1) - vec<T>(l0), v = vec<T>(m1) - vec<T>(m0), w = vec<T>(l0) - vec<T>(m0);
    const T a = dot(u, u), b = dot(u, v), c = dot(v, v), d = dot(u, w), e = dot(v, w);
    Closest<T> r{a * c - b * b, 0, 0, {}};
    // The determinant is zero for parallel lines and grows with the lengths of the direction
    // vectors, so the tolerance isn't a pure angle. The test for 0 prevents a division by zero
    // when the tolerance is 0. In the parallel case t1 stays 0, and the first line's start is
    // projected onto the second line.
    if (r.determinant < tolerance || r.determinant == 0) {
        // A second line without length is a point.
        r.t2 = b > c ? d / b : c > 0 ? e / c : T(0);
    } else {
        r.t1 = (b * e - c * d) / r.determinant;
        r.t2 = (a * e - b * d) / r.determinant;
    }
    Write(vec<T>(l0) + r.t1 * u, closest1);
    Write(vec<T>(m0) + r.t2 * v, closest2);
    r.gap = w + r.t1 * u - r.t2 * v;
    return r;
}

}  // namespace

template <class T>
T DistanceToLine(const T* x, const T* p1, const T* p2, T& t, T* closest) {
    const vec<T> p(x), a(p1), b(p2), d = b - a;
    const T length2 = dot(d, d), along = dot(d, p - a);
    vec<T> foot = a;
    // A segment far shorter than the distance of x has no direction worth using.
    if (length2 > 0 && length2 >= static_cast<T>(std::abs(1e-5 * along))) {
        t = along / length2;
        // The foot is clamped to the segment but t isn't: for (0,0,0) to (2,0,0) and x at (3,1,0),
        // t is 1.5, the foot is the second end and the result is 2.
        foot = t < 0 ? a : t > 1 ? b : a + t * d;
    }
    if (closest) Write(foot, closest);
    return distance2(foot, p);
}

template <class T>
T Distance2Polygon(int count, const T* corners, const T* x, T& t, int& edge, bool& inside) {
    T best = std::numeric_limits<T>::max();
    inside = false;
    for (int i = 0; i < count; ++i) {
        const T *const from = corners + 3 * (i > 0 ? i - 1 : count - 1), *const to = corners + 3 * i;
        // An edge too short to give a place reports 0.
        T place = 0;
        const T d = DistanceToLine<T>(x, from, to, place, nullptr);
        if (d < best) {
            best = d;
            t = place;
            edge = i;
        }
        // Counts crossings of a ray from x towards larger x; an odd number means inside. The two
        // comparisons in y differ just when the edge spans x's height, which rules out level edges
        // and so a division by zero, and counts a corner on the ray properly. In the square from
        // (0,0) to (2,2), the point (1,1) crosses the right edge alone and is inside.
        if ((x[1] < to[1]) != (x[1] < from[1]) && x[0] < to[0] + (x[1] - to[1]) * (from[0] - to[0]) / (from[1] - to[1]))
            inside = !inside;
    }
    return best;
}

template <class T>
T Distance2Polygon(int count, const T* corners, const T* x, T& t, int& edge) {
    bool inside;
    return Distance2Polygon(count, corners, x, t, edge, inside);
}

template <class T>
T Distance2Polygon(int count, const T* corners, const T* x) {
    T t;
    int edge;
    return Distance2Polygon(count, corners, x, t, edge);
}

template <class T>
T DistanceBetweenLines(const T* l0, const T* l1, const T* m0, const T* m1, T* closest1, T* closest2, T& t1, T& t2) {
    // Both closest places are written without a null check, so the caller must supply them.
    const Closest<T> r = ClosestOnLines(l0, l1, m0, m1, 1e-6, closest1, closest2);
    t1 = r.t1;
    t2 = r.t2;
    return distance2(vec<T>(closest1), vec<T>(closest2));
}

template <class T>
T DistanceBetweenLines(const T* l0, const T* l1, const T* m0, const T* m1, T tolerance, T* closest1, T* closest2,
                       T& determinant, T& t1, T& t2) {
    const Closest<T> r = ClosestOnLines(l0, l1, m0, m1, tolerance, closest1, closest2);
    determinant = r.determinant;
    t1 = r.t1;
    t2 = r.t2;
    return length(r.gap);
}

// The header only declares the templates, so callers link against the versions made here; another
// number type needs its own line below.
#define INSTANTIATE(T)                                                                       \
    template T DistanceToLine(const T*, const T*, const T*, T&, T*);                         \
    template T Distance2Polygon(int, const T*, const T*);                                    \
    template T Distance2Polygon(int, const T*, const T*, T&, int&);                          \
    template T Distance2Polygon(int, const T*, const T*, T&, int&, bool&);                   \
    template T DistanceBetweenLines(const T*, const T*, const T*, const T*, T*, T*, T&, T&); \
    template T DistanceBetweenLines(const T*, const T*, const T*, const T*, T, T*, T*, T&, T&, T&)
INSTANTIATE(float);
INSTANTIATE(double);
#undef INSTANTIATE

}  // namespace xMathLibrary
