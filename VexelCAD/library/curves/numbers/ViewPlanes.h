#pragma once

/// Planes from lines that the user drags across a view, and maps between frames. For float and double.
namespace xMathLibrary {

/// The plane that holds the dragged line a-b and the viewing direction, and `point` projected on it. False when the
/// line isn't longer than the tolerance or runs along the view, and for anything that isn't finite.
template <class T>
bool ViewLineCutPlaneOrthographic(const T* a, const T* b, const T* view, const T* point, T* projected, T* normal,
                                  T tolerance);
/// The same for a perspective view: the plane through the eye and the rays at both ends of the line.
template <class T>
bool ViewLineCutPlanePerspective(const T* eye, const T* ray1, const T* ray2, const T* point, T* projected, T* normal,
                                 T tolerance);

/// Carries the part of a vector that lies in one frame's plane over to another's. False when nothing remains.
template <class T>
bool MapPlanarVectorBetweenCoordinateSystems(const T* vector, const T* fromA, const T* fromB, const T* fromNormal,
                                             const T* toA, const T* toB, const T* toNormal, T* out);

/// Radius, angle from +Z, and angle about Z from 0 to 2 pi. A vector with y = 0 gets pi / 2 for the last.
template <class T>
void CartesianToSpherical(const T* in, T* out);

/// In which order a view's two orientation letters stand: 1, -1, or 0 for none. Turns `normal` (for -1) or `inPlane`
/// (for 1) round.
int GetBLOrientation(double*, double* normal, double*, double* inPlane);

}  // namespace xMathLibrary
