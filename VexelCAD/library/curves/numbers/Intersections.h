#pragma once

/// Where segments, planes, rays and rectangles meet. Points are three values in a row unless said otherwise.
namespace xMathLibrary {

/// Two segments in the plane, p0-p1 and p2-p3; `out` gets two values. Touching ends count, parallel segments don't.
bool GetLineIntersection(float p0x, float p0y, float p1x, float p1y, float p2x, float p2y, float p3x, float p3y,
                         float* out);

/// The plane through `point` and the segment a-b. 0: they meet in `out`; 2: the segment lies in the plane; 1 and -1:
/// it ends before the plane, in front of it or behind, and `out` is where its line goes through; -2: it runs parallel.
int Plane_Line_Intersect(const double* normal, const double* point, const double* a, const double* b, double* out);

/// 1 when x, seen from above, lies in the rectangle with the corner and its two neighbours, border included.
int Point_Inside_Parallelogram(const double* corner, const double* a, const double* b, const double* x);

/// The two ends of the segment in which two rectangles, four corners each, cross. 0 when they don't.
int Rect_Rect_Intersect(const double (*r1)[3], const double (*r2)[3], double* out1, double* out2);

/// Where the ray's line, in both directions, meets the plane. False when the cosine between ray and normal isn't above
/// the tolerance, and for anything that isn't finite.
template <class T>
bool TryRayPlaneIntersection(const T* normal, const T* point, const T* origin, const T* direction, T* out, T tolerance);

/// The ends of the line through `point` between the two planes across it that touch the box from 0 to `size`.
void GetEdgePoints(const double* direction, const double* point, const double* size, double* outMin, double* outMax);

}  // namespace xMathLibrary
