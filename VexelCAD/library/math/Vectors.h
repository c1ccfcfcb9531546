#pragma once

#include <tuple>

class vtkPoints;

/// Geometry on points and vectors given as three values in a row, for float and double. Angles are in radians.
/// "Too short" means not longer than the machine epsilon of the type.
namespace xMathLibrary {

/// From 0 to pi. The vectors need no unit length.
template <class T>
T AngleBetweenVectors(const T* a, const T* b);
/// Whether the distance is below the machine epsilon.
template <class T>
bool ArePointsCoincident(const T* p, const T* q);
/// False for null and for infinite or undefined values.
template <class T>
bool HasFiniteVector(const T* v);
/// The unit vector; false and zero when `in` is too short. `out` may be `in`.
template <class T>
bool NormalizeAxis(const T* in, T* out);
/// The unit direction of the part of `axis` that lies in the plane; false when there is none.
template <class T>
bool NormalizeAxisInPlane(const T* axis, const T* normal, T* out);
/// In place; whether it was longer than the tolerance.
template <class T>
bool NormalizePlaneNormal(T* normal, T tolerance);
/// Right-handed for a, b, c; zero when they lie on a line.
template <class T>
void PlaneNormal(const T* a, const T* b, const T* c, T* out);
template <class T>
T TriangleArea(const T* a, const T* b, const T* c);
/// The areas of the triangles that x forms with the edges opposite p0, p1 and p2.
template <class T>
std::tuple<T, T, T> TriangleAreas(const T* p0, const T* p1, const T* p2, const T* x);
/// The normal needs unit length. `out` may be `x`.
template <class T>
void ProjectPoint(const T* x, const T* origin, const T* normal, T* out);
/// Note the order: normal, then origin. Mark the points modified afterwards.
template <class T>
void ProjectPointsToPlane(vtkPoints* points, const T* normal, const T* origin);
/// Returns the place on the line in multiples of the direction, which must not be zero.
template <class T>
T ProjectPointToLine(const T* x, const T* linePoint, const T* direction, T* out);
/// False for null, for a direction not longer than the tolerance and for results that aren't finite.
template <class T>
bool TryProjectPointToLine(const T* x, const T* linePoint, const T* direction, T* out, T tolerance);
/// Half the distance between the places where two lines pass `origin`; 0 on failure.
template <class T>
T DragLineRadiusAtOriginDepth(const T* point1, const T* direction1, const T* point2, const T* direction2,
                              const T* origin, T tolerance);

/// Minimum and maximum on each axis of `count` points; the six bounds stay when there are none.
template <class T>
void ComputeBounds(double* bounds, const T* coordinates, long long count);

}  // namespace xMathLibrary
