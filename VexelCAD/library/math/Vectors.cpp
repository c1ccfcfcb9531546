/*
 * Computes angles, normals, projections, areas and bounds from raw triples of numbers. Inputs are
 * read into local vectors, the result is worked out there, and Write stores it at the end.
 * NormalizeAxisInPlane rests on NormalizeAxis, and DragLineRadiusAtOriginDepth on
 * TryProjectPointToLine, which puts checks around ProjectPointToLine. Functions that return a
 * success flag test their pointers first; plain ones such as PlaneNormal read them at once, so
 * callers must pass valid ones.
 */
#include "VexelCAD/library/math/Vectors.h"

#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMathLibrary {
namespace {

template <class T>
using vec = ml::vec3<T>;
template <class T>
constexpr T Epsilon = std::numeric_limits<T>::epsilon();

template <class T>
void Write(const vec<T>& v, T* out) {
    out[0] = v.x;
    out[1] = v.y;
    out[2] = v.z;
}

}  // namespace

template <class T>
T AngleBetweenVectors(const T* a, const T* b) {
    // Both arguments carry the factor |a||b|, which cancels: (1,0,0) and (0,2,0) give atan2(2, 0),
    // a right angle. Unlike an arc cosine this stays precise near 0 and pi.
    return std::atan2(length(cross(vec<T>(a), vec<T>(b))), dot(vec<T>(a), vec<T>(b)));
}

template <class T>
bool ArePointsCoincident(const T* p, const T* q) {
    // The limit is absolute. From coordinates of 1 upwards neighbouring values are at least
    // epsilon apart, so there only equal points pass.
    return distance(vec<T>(p), vec<T>(q)) < Epsilon<T>;
}

template <class T>
bool HasFiniteVector(const T* v) {
    return v && std::isfinite(v[0]) && std::isfinite(v[1]) && std::isfinite(v[2]);
}

template <class T>
bool NormalizeAxis(const T* in, T* out) {
    if (!in || !out) return false;
    const vec<T> v(in);
    const bool tooShort = length(v) <= Epsilon<T>;
    Write(tooShort ? vec<T>() : normalized(v), out);
    return !tooShort;
}

template <class T>
bool NormalizeAxisInPlane(const T* axis, const T* normal, T* out) {
    if (!axis || !normal || !out) return false;
    const vec<T> a(axis);
    vec<T> n;
    if (!NormalizeAxis(normal, n.data())) return Write(vec<T>(), out), false;
    // Takes away the part along the normal: axis (1,0,1) with normal (0,0,2) leaves (1,0,0). Axis
    // (0,0,5) leaves zero, which the next call turns into false.
    const vec<T> inPlane = a - n * (dot(a, n) / dot(n, n));
    return NormalizeAxis(inPlane.data(), out);
}

template <class T>
bool NormalizePlaneNormal(T* normal, T tolerance) {
    if (!normal) return false;
    const vec<T> n(normal);
    Write(normalized(n), normal);
    // The length comes from the copy, because `normal` already holds the result. It is overwritten
    // even when this returns false.
    return tolerance < length(n);
}

template <class T>
void PlaneNormal(const T* a, const T* b, const T* c, T* out) {
    // Both edges start at b, and their order sets the sign: (0,0,0), (1,0,0), (0,1,0) give
    // (0,0,1).
    Write(normalized(cross(vec<T>(c) - vec<T>(b), vec<T>(a) - vec<T>(b))), out);
}

template <class T>
T TriangleArea(const T* a, const T* b, const T* c) {
    return T(0.5) * length(cross(vec<T>(a) - vec<T>(b), vec<T>(c) - vec<T>(b)));
}

template <class T>
std::tuple<T, T, T> TriangleAreas(const T* p0, const T* p1, const T* p2, const T* x) {
    // Areas carry no sign. For x inside the triangle they add up to its area, outside to more.
    return {TriangleArea(p1, p2, x), TriangleArea(p2, p0, x), TriangleArea(p0, p1, x)};
}

template <class T>
void ProjectPoint(const T* x, const T* origin, const T* normal, T* out) {
    const vec<T> p(x), n(normal);
    // There is no division by the squared length, so a normal of length 2 would move the point
    // four times the distance.
    Write(p - n * dot(p - vec<T>(origin), n), out);
}

template <class T>
void ProjectPointsToPlane(vtkPoints* points, const T* normal, const T* origin) {
    const auto all = ml::vtk::range::points(points);
    if (all.empty()) return;
    const vec<T> n(normal), o(origin);
    // Each index reads and writes its own point only, so the loop needs no lock. The sum runs in T
    // and is rounded to float when stored.
    ml::alg::parallel_for(static_cast<long>(all.size()), [&](long i) {
        const vec<T> p(all[i]);
        all[i] = ml::vec3f(p - n * dot(p - o, n));
    });
}

template <class T>
T ProjectPointToLine(const T* x, const T* linePoint, const T* direction, T* out) {
    const vec<T> p(linePoint), d(direction);
    // Dividing by the squared length allows a direction of any length: x (3,4,0) on the line from
    // the origin along (2,0,0) gives t = 6 / 4 = 1.5 and the place (3,0,0).
    const T t = dot(vec<T>(x) - p, d) / dot(d, d);
    Write(p + t * d, out);
    return t;
}

template <class T>
bool TryProjectPointToLine(const T* x, const T* linePoint, const T* direction, T* out, T tolerance) {
    if (!x || !linePoint || !direction || !out) return false;
    // Compares squares to save a root. With tolerance 0 a zero direction still fails, as 0 >= 0,
    // which keeps the division in ProjectPointToLine from dividing by zero.
    if (tolerance * tolerance >= length2(vec<T>(direction))) return false;
    // `out` is written before the check, so after false it may hold values that aren't finite.
    return std::isfinite(ProjectPointToLine(x, linePoint, direction, out)) && HasFiniteVector(out);
}

template <class T>
T DragLineRadiusAtOriginDepth(const T* point1, const T* direction1, const T* point2, const T* direction2,
                              const T* origin, T tolerance) {
    vec<T> foot1, foot2;
    if (!TryProjectPointToLine(origin, point1, direction1, foot1.data(), tolerance) ||
        !TryProjectPointToLine(origin, point2, direction2, foot2.data(), tolerance))
        return 0;
    const T r = distance(foot1, foot2);
    // Two finite places can still be so far apart that their distance overflows; that counts as
    // failure too.
    return std::isfinite(r) ? r / 2 : 0;
}

template <class T>
void ComputeBounds(double* bounds, const T* coordinates, long long count) {
    if (count < 1) return;
    using box = ml::bounding_box<T>;
    // Every part of the range grows a box of its own and the last function unites them, so threads
    // share nothing they write.
    const box all = ml::alg::parallel_reduce(
        static_cast<long>(count), box(),
        [&](long begin, long end, box b) {
            for (long i = begin; i < end; ++i) b.add(vec<T>(coordinates + 3 * i));
            return b;
        },
        [](box a, const box& b) { return a.add(b), a; });
    for (int axis = 0; axis < 3; ++axis) {
        bounds[2 * axis] = all.min[axis];
        bounds[2 * axis + 1] = all.max[axis];
    }
}

// The bodies are visible in this file only, so a new template needs a line here to be linked from
// elsewhere.
#define INSTANTIATE(T)                                                                           \
    template T AngleBetweenVectors(const T*, const T*);                                          \
    template bool ArePointsCoincident(const T*, const T*);                                       \
    template bool HasFiniteVector(const T*);                                                     \
    template bool NormalizeAxis(const T*, T*);                                                   \
    template bool NormalizeAxisInPlane(const T*, const T*, T*);                                  \
    template bool NormalizePlaneNormal(T*, T);                                                   \
    template void PlaneNormal(const T*, const T*, const T*, T*);                                 \
    template T TriangleArea(const T*, const T*, const T*);                                       \
    template std::tuple<T, T, T> TriangleAreas(const T*, const T*, const T*, const T*);          \
    template void ProjectPoint(const T*, const T*, const T*, T*);                                \
    template void ProjectPointsToPlane(vtkPoints*, const T*, const T*);                          \
    template T ProjectPointToLine(const T*, const T*, const T*, T*);                             \
    template bool TryProjectPointToLine(const T*, const T*, const T*, T*, T);                    \
    template T DragLineRadiusAtOriginDepth(const T*, const T*, const T*, const T*, const T*, T); \
    template void ComputeBounds(double*, const T*, long long)
INSTANTIATE(float);
INSTANTIATE(double);
#undef INSTANTIATE

}  // namespace xMathLibrary
