/*
 * Turns view input into planes and carries vectors between frames. Both cut functions check their
 * input, form a normal as a cross product, and leave the rest to PlaneOf, which makes it a unit
 * normal and projects the point. The frame mapping reads a vector's coordinates along two source
 * axes and rebuilds it from two target axes. The last two functions work on their own, one giving
 * spherical coordinates and one turning a vector round in place.
 */
#include "VexelCAD/library/curves/numbers/ViewPlanes.h"

#include <limits>

#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/ml/vec3.h"

namespace xMathLibrary {
namespace {

template <class T>
bool PlaneOf(const ml::vec3<T>& across, const T* origin, const T* point, T* projected, T* normal, T tolerance) {
    // The normal is overwritten even when the plane is then refused; `projected` is written only
    // on success.
    std::copy_n(across.data(), 3, normal);
    if (!NormalizePlaneNormal(normal, tolerance)) return false;
    ProjectPoint(point, origin, normal, projected);
    return true;
}

}  // namespace

template <class T>
bool ViewLineCutPlaneOrthographic(const T* a, const T* b, const T* view, const T* point, T* projected, T* normal,
                                  T tolerance) {
    using vec = ml::vec3<T>;
    if (!HasFiniteVector(a) || !HasFiniteVector(b) || !HasFiniteVector(view) || !HasFiniteVector(point) || !projected ||
        !normal)
        return false;
    const vec d = vec(b) - vec(a);
    // Comes before the division by the length, so a line without length is refused for any
    // tolerance from 0 up.
    if (tolerance >= length(d)) return false;
    // With the line at unit length, only the view vector's length and the angle between them
    // decide how long the cross product is.
    return PlaneOf(cross(normalized(d), vec(view)), a, point, projected, normal, tolerance);
}

template <class T>
bool ViewLineCutPlanePerspective(const T* eye, const T* ray1, const T* ray2, const T* point, T* projected, T* normal,
                                 T tolerance) {
    if (!HasFiniteVector(eye) || !HasFiniteVector(ray1) || !HasFiniteVector(ray2) || !HasFiniteVector(point) ||
        !projected || !normal)
        return false;
    // Both rays start at the eye, so their cross product is at right angles to the plane through
    // all three. Swapping the rays turns the normal round.
    return PlaneOf(cross(ml::vec3<T>(ray1), ml::vec3<T>(ray2)), eye, point, projected, normal, tolerance);
}

template <class T>
bool MapPlanarVectorBetweenCoordinateSystems(const T* vector, const T* fromA, const T* fromB, const T* fromNormal,
                                             const T* toA, const T* toB, const T* toNormal, T* out) {
    using vec = ml::vec3<T>;
    if (!vector || !fromA || !fromB || !fromNormal || !toA || !toB || !toNormal || !out) return false;
    // A failure over the axes leaves zeros behind. Since this runs before the input is read, `out`
    // must not be one of the input arrays.
    std::fill_n(out, 3, T(0));
    vec a1, b1, a2, b2;
    if (!NormalizeAxisInPlane(fromA, fromNormal, a1.data()) || !NormalizeAxisInPlane(fromB, fromNormal, b1.data()) ||
        !NormalizeAxisInPlane(toA, toNormal, a2.data()) || !NormalizeAxisInPlane(toB, toNormal, b2.data()))
        return false;
    // With source axes x and y and target axes y and z, (3,4,5) becomes (0,3,4): the 5 along the
    // source normal is lost. The two axes of a frame have to be at right angles for lengths to
    // hold.
    const vec v(vector), mapped = dot(v, a1) * a2 + dot(v, b1) * b2;
    std::copy_n(mapped.data(), 3, out);
    return length(mapped) > std::numeric_limits<T>::epsilon();
}

template <class T>
void CartesianToSpherical(const T* in, T* out) {
    const ml::vec3<T> v(in);
    const T radius = length(v);
    out[0] = radius;
    out[1] = radius > 0 ? std::acos(v.z / radius) : T(0);
    // atan2 is negative below the x axis, so a full turn is added: (0,-1,0) gets about 4.71
    // instead of -1.57.
    out[2] = v.y > 0   ? std::atan2(v.y, v.x)
             : v.y < 0 ? std::atan2(v.y, v.x) + T(6.2831854820251465)
                       : T(1.5707963705062866);
}

int GetBLOrientation(double*, double* normal, double*, double* inPlane) {
    // The cross product of the x axis and the normal. It vanishes when the normal runs along x,
    // and then nothing is turned.
    const ml::vec3d across(0, -normal[2], normal[1]);
    if (!(length(across) > 1e-5)) return 0;
    // across.z is the normal's y, copied beforehand, so the return value still goes by the old
    // sign after the turn.
    double* const turned = across.z > 0 ? normal : inPlane;
    for (int i = 0; i < 3; ++i) turned[i] = -turned[i];
    return across.z > 0 ? -1 : 1;
}

#define INSTANTIATE(T)                                                                                                \
    template bool ViewLineCutPlaneOrthographic(const T*, const T*, const T*, const T*, T*, T*, T);                    \
    template bool ViewLineCutPlanePerspective(const T*, const T*, const T*, const T*, T*, T*, T);                     \
    template bool MapPlanarVectorBetweenCoordinateSystems(const T*, const T*, const T*, const T*, const T*, const T*, \
                                                          const T*, T*);                                              \
    template void CartesianToSpherical(const T*, T*)
INSTANTIATE(float);
INSTANTIATE(double);
#undef INSTANTIATE

}  // namespace xMathLibrary
