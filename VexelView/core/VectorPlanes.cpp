/*
 * Projects, intersects and clips points, lines, planes, circles and rectangles. The plane
 * functions rest on Plane_Point_Distance, which is positive when the plane lies ahead of the point
 * along the normal. The clipping functions write a line as p + t * d, begin with an endless range
 * of t and let ClipLine narrow it bound by bound until it is final or empty.
 */
#include <QRectF>
#include <algorithm>
#include <cmath>
#include <utility>

#include "VexelView/core/VectorMath.h"

namespace planner {

static constexpr double Tiny = 1e-6;

double Plane_Point_Distance(const double* point, const double* normal, const double* planePoint) {
    double d[3];
    // A point at z = 2 and a plane at z = 5 with normal (0, 0, 1) give 3. A longer normal scales
    // the result.
    subtractVector(planePoint, point, d);
    return ScalarProd(d, normal);
}

void ProjectionPoint(const double* p, double* out, const double* normal, const double* q) {
    // Taken before anything is written, so `p` and `out` may be the same array.
    const double height = Plane_Point_Distance(p, normal, q);
    for (int i = 0; i < 3; ++i) out[i] = p[i] + height * normal[i];
}

bool IsInPlane(const double* p, const double* origin, const double* normal) {
    return std::abs(Plane_Point_Distance(p, normal, origin)) < Tiny;
}

int Plane_Line_Intersect(const double* normal, const double* planePoint, const double* a, const double* b,
                         double* out) {
    // Negated, so that heights are positive on the side the normal points to.
    const double heightA = -Plane_Point_Distance(a, normal, planePoint);
    const double heightB = -Plane_Point_Distance(b, normal, planePoint);
    const bool onA = std::abs(heightA) < Tiny, onB = std::abs(heightB) < Tiny;
    if (onA || onB) {
        const double* end = onA ? a : b;
        std::copy_n(end, 3, out);
        return onA && onB ? 2 : 0;
    }
    const int side = heightA > 0 ? 1 : -1;
    // Two equal ends give no line to extend, so the point itself is returned with its side.
    if (Distance(a, b) < Tiny) {
        std::copy_n(b, 3, out);
        return side;
    }
    // Here `out` isn't written.
    if (std::abs(heightA - heightB) < Tiny) return -2;
    // Heights of 6 and -2 give t = 0.75, within the segment. Heights of 6 and 2 give t = 1.5,
    // beyond `b`, so the result is 1, the side of `a`.
    const double t = heightA / (heightA - heightB);
    for (int i = 0; i < 3; ++i) out[i] = a[i] + t * (b[i] - a[i]);
    return t >= 0 && t <= 1 ? 0 : side;
}

int Plane_Circle_Intersect(const double* planeNormal, const double* planePoint, const double* circleNormal,
                           const double* centre, double radius, double* out) {
    double along[3], towards[3];  // the common line of both planes, and the way to it within the circle's
    VectorProd(planeNormal, circleNormal, along);
    if (Norm(along) < 1e-5) return 0;
    VectorProd(along, circleNormal, towards);
    // Dividing by the slant of `towards` turns the distance along the plane's normal into one
    // within the circle's plane.
    const double reach = Plane_Point_Distance(centre, planeNormal, planePoint) / ScalarProd(towards, planeNormal);
    if (std::abs(reach) > radius) return 0;
    // Half the chord: radius 5 and reach 3 give 4. A plane that just touches gives the same point
    // twice.
    const double half = std::sqrt(radius * radius - reach * reach);
    for (int i = 0; i < 3; ++i) {
        const double foot = centre[i] + reach * towards[i];
        out[i] = foot - half * along[i];
        out[i + 3] = foot + half * along[i];
    }
    return 1;
}

/// Narrows the part of the line p + t * d that lies where `inside` * t + `offset` >= 0.
static bool ClipLine(double inside, double offset, double& from, double& to) {
    // Parallel to the bound, the line is wholly in or out. Otherwise 2 * t - 6 >= 0 raises `from`
    // to 3, and -2 * t + 6 >= 0 lowers `to` to 3.
    if (std::abs(inside) < 1e-12) return offset >= -Tiny;
    (inside > 0 ? from : to) = inside > 0 ? std::max(from, -offset / inside) : std::min(to, -offset / inside);
    return from <= to;
}

int Line_Rect_Intersect(const double* a, const double* b, const QRectF& rect, double* p1, double* p2) {
    const double d[2] = {b[0] - a[0], b[1] - a[1]}, p[2] = {a[0], a[1]};
    if (std::abs(d[0]) < Tiny && std::abs(d[1]) < Tiny) return 0;
    double from = -HUGE_VAL, to = HUGE_VAL;
    // With left 0, right 10 and x going from 2 to 4, t runs from -1 to 4 and x from 0 to 10. As
    // `d` isn't zero, at least one pair of sides makes both limits finite.
    if (!ClipLine(d[0], p[0] - rect.left(), from, to) || !ClipLine(-d[0], rect.right() - p[0], from, to) ||
        !ClipLine(d[1], p[1] - rect.top(), from, to) || !ClipLine(-d[1], rect.bottom() - p[1], from, to)) {
        return 0;
    }
    for (int i = 0; i < 2; ++i) {
        p1[i] = p[i] + from * d[i];
        p2[i] = p[i] + to * d[i];
    }
    return 1;
}

// The corners must follow each other round the figure; their sense of turning sets the sign.
static void NormalOf(const double (*corners)[3], double* normal) {
    double u[3], v[3];
    subtractVector(corners[1], corners[0], u);
    subtractVector(corners[2], corners[1], v);
    VectorProd(u, v, normal);
}

/// Keeps the part of a line in the plane of four corners that lies between them.
static bool ClipToCorners(const double (*corners)[3], const double* normal, const double* p, const double* d,
                          double& from, double& to) {
    for (int i = 0; i < 4; ++i) {
        double edge[3], inward[3], arm[3];
        subtractVector(corners[(i + 1) % 4], corners[i], edge);
        // Points inwards for either sense of turning, because the normal comes from the same order
        // of corners.
        VectorProd(normal, edge, inward);
        subtractVector(p, corners[i], arm);
        if (!ClipLine(ScalarProd(d, inward), ScalarProd(arm, inward), from, to)) return false;
    }
    return true;
}

int Rect_Rect_Intersect(const double (*a)[3], const double (*b)[3], double* out1, double* out2) {
    double normalA[3], normalB[3], along[3], towards[3], p[3];
    NormalOf(a, normalA);
    NormalOf(b, normalB);
    VectorProd(normalA, normalB, along);
    if (Norm(along) < 0.5) return 0;  // parallel: a crossing direction has length 1
    VectorProd(along, normalA, towards);
    // Walks within the plane of `a` from its first corner to the common line of both planes.
    const double reach = Plane_Point_Distance(a[0], normalB, b[0]) / ScalarProd(towards, normalB);
    for (int i = 0; i < 3; ++i) p[i] = a[0][i] + reach * towards[i];
    double from = -HUGE_VAL, to = HUGE_VAL;
    // Both figures narrow the same range, so what remains lies in both.
    if (!ClipToCorners(a, normalA, p, along, from, to) || !ClipToCorners(b, normalB, p, along, from, to)) return 0;
    for (int i = 0; i < 3; ++i) {
        out1[i] = p[i] + from * along[i];
        out2[i] = p[i] + to * along[i];
    }
    return 1;
}

bool PointOnLine2D(const double* a, const double* b, const double* p) {
    constexpr double reach = 8;
    const double length = Distance2D(a, b);
    if (length <= Tiny) return false;
    for (int i = 0; i < 2; ++i) {
        // The last test measures to the endless line; this box keeps out points beyond the ends.
        if (p[i] < std::min(a[i], b[i]) - reach || p[i] > std::max(a[i], b[i]) + reach) return false;
    }
    return std::abs((b[0] - a[0]) * (p[1] - a[1]) - (b[1] - a[1]) * (p[0] - a[0])) / length < reach;
}

void ResizeLine2D(double* p, double* q, double length, int mode) {
    double d[2] = {q[0] - p[0], q[1] - p[1]};
    Normalize2(d);
    for (int i = 0; i < 2; ++i) {
        const double middle = (p[i] + q[i]) / 2;
        if (mode == 0) {
            // Ends at 0 and 10 with length 4 become 3 and 7 in mode 0, 0 and 4 in mode 1, 6 and 10
            // in mode 2.
            p[i] = middle - d[i] * length / 2;
            q[i] = middle + d[i] * length / 2;
        } else if (mode == 1) {
            q[i] = p[i] + d[i] * length;
        } else if (mode == 2) {
            p[i] = q[i] - d[i] * length;
        }
    }
}

int SolveLin(const double* u, const double* v, const double* w, double* out) {
    static constexpr std::pair<int, int> pairs[] = {{0, 1}, {0, 2}, {1, 2}};
    int best = 0;
    double determinant = 0;
    for (int k = 0; k < 3; ++k) {
        const auto [i, j] = pairs[k];
        const double value = u[i] * v[j] - u[j] * v[i];
        // The largest determinant keeps the division accurate. For u = (1, 0, 0) and v = (0, 0, 2)
        // they are 0, 2 and 0, so x and z are used; w = (3, 0, 4) then gives 3 and 2.
        if (std::abs(value) >= std::abs(determinant)) best = k, determinant = value;
    }
    const auto [i, j] = pairs[best];
    const double x = (w[i] * v[j] - w[j] * v[i]) / determinant, y = (u[i] * w[j] - u[j] * w[i]) / determinant;
    out[0] = x, out[1] = y;
    return best + 1;
}

void GetEdgePoints(const double* direction, const double* point, const double* dims, double* enter, double* leave) {
    double low = 0, high = 0;
    // Positive components reach the far end of the box's extent, negative ones the near end: (1,
    // 0, 0) gives 0 to dims[0].
    for (int i = 0; i < 3; ++i) (direction[i] >= 0 ? high : low) += dims[i] * direction[i];
    const double here = ScalarProd(point, direction), p[3] = {point[0], point[1], point[2]};
    for (int i = 0; i < 3; ++i) {
        // Needs a direction of length 1. On a slanted line the results can lie outside the box
        // itself.
        enter[i] = p[i] + (low - here) * direction[i];
        leave[i] = p[i] + (high - here) * direction[i];
    }
}

}  // namespace planner
