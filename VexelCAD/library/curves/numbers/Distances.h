#pragma once

/// Distances from points to segments and polygons, and between lines. Points are three values in a row; for float and
/// double.
namespace xMathLibrary {

/// The squared distance from x to the segment. `t` tells where on the segment's line the foot lies, also outside 0 to
/// 1; it stays for a segment without length. `closest` may be null.
template <class T>
T DistanceToLine(const T* x, const T* p1, const T* p2, T& t, T* closest);

/// The squared distance from x to the nearest edge of a closed polygon; the largest number for one without corners.
/// Edge i ends in corner i. Inside or not is judged in x and y.
template <class T>
T Distance2Polygon(int count, const T* corners, const T* x);
template <class T>
T Distance2Polygon(int count, const T* corners, const T* x, T& t, int& edge);
template <class T>
T Distance2Polygon(int count, const T* corners, const T* x, T& t, int& edge, bool& inside);

/// The squared distance between two endless lines, with the places where they come closest.
template <class T>
T DistanceBetweenLines(const T* l0, const T* l1, const T* m0, const T* m1, T* closest1, T* closest2, T& t1, T& t2);
/// The plain distance. Lines are parallel when the determinant, which comes out too, is below the tolerance.
template <class T>
T DistanceBetweenLines(const T* l0, const T* l1, const T* m0, const T* m1, T tolerance, T* closest1, T* closest2,
                       T& determinant, T& t1, T& t2);

}  // namespace xMathLibrary
