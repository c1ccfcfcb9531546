/*
 * Builds the sleeve that makes room for a base inside a body, and measures what a body leaves
 * around such a base. The sleeve starts from the points of MakeBaseStump, which are sorted by
 * height in the seat's frame and turned into one convex outline per level; the stacked outlines
 * are then closed into a solid. The two measuring functions cast rays and look up nearest points
 * in the body's triangle tree. Heights count from seat.platform along seat.axis.
 */
#include "VexelCAD/library/abutments/BaseWay.h"

#include <vtkPoints.h>

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/abutments/MakeAbutment.h"
#include "VexelCAD/library/curves/shape/Polygon2D.h"

using ml::vec3d;
using ml::vec3f;

namespace abutments {

namespace {

/// The convex outline of what is seen from above, so much wider, at that height; empty where there is too little.
Ring Outline(const Frame& frame, const std::vector<vec3d>& seen, double height, double wider) {
    vtkNew<vtkPoints> points, hull;
    for (const vec3d& p : seen) points->InsertNextPoint(p.x, p.y, 0);
    xMeshLibrary::GrahamScanConvexHull2D(points, hull);
    const auto size = hull->GetNumberOfPoints();
    if (size < 3) return {};
    vec3d middle;
    for (vtkIdType i = 0; i < size; ++i) middle += vec3d(hull->GetPoint(i)) / static_cast<double>(size);
    Ring ring;
    for (int column = 0; column < Columns; ++column) {
        const double angle = 2 * std::numbers::pi * column / Columns;
        const vec3d way(std::cos(angle), std::sin(angle), 0);
        // The hull is convex, so the nearest edge line ahead of the ray is where the ray leaves
        // it. The length of `out` cancels in the quotient: an edge 2 away, met at 60° to its
        // normal, gives 2 / 0.5 = 4.
        double reach = 1e9;
        for (vtkIdType i = 0; i < size; ++i) {
            const vec3d a = vec3d(hull->GetPoint(i)) - middle, b = vec3d(hull->GetPoint((i + 1) % size)) - middle;
            // The sign turns the normal away from the middle, whichever way round the hull runs.
            const vec3d out = vec3d(b.y - a.y, a.x - b.x, 0) * (a.x * (b.y - a.y) + a.y * (a.x - b.x) < 0 ? -1. : 1.);
            if (const double along = dot(out, way); along > 1e-9) reach = std::min(reach, dot(out, a) / along);
        }
        ring.push_back(frame.Out(middle + way * (reach + wider) + vec3d(0, 0, height)));
    }
    return ring;
}

/// The outlines of what passes at each height on its way up, from the lowest one.
Rings FindOutlines(xPolyData* base, const Seat& seat, double wider, double from, double underTop) {
    constexpr double Step = 0.2;  // mm
    constexpr float Shoulder = 0.05f;
    const Frame frame(seat.platform, seat.axis);
    std::vector<vec3d> post;
    const xPolyDataPtr stump = MakeBaseStump(base, seat);
    for (const vec3f& p : stump->Points())
        if (const vec3d in = frame.In(p); std::hypot(in.x, in.y) < seat.radius - Shoulder) post.push_back(in);
    // Highest first, so that what is seen from above a height is the front part of the list, and
    // lower outlines take in more points, not fewer.
    std::ranges::sort(post, std::greater(), &vec3d::z);
    // The stump is rounded off 0.65 above the base, so an `underTop` of 0.8 ends the outlines 0.15
    // below the base's own top.
    const double top = post.front().z - underTop;
    Rings rings;
    // With top 3 and from 0.05 that is 2.95 / 0.2, rounded up to 15 rows, so both ends are met
    // exactly.
    for (int row = 0, rows = std::max(1, static_cast<int>(std::ceil((top - from) / Step))); row <= rows; ++row) {
        const double height = top + (from - top) * row / rows;  // none below, where the foot is
        const auto end = std::ranges::find_if(post, [&](const vec3d& p) { return p.z < height - Step; });
        if (Ring ring = Outline(frame, {post.begin(), end}, height, wider); !ring.empty())
            rings.push_back(std::move(ring));
    }
    std::ranges::reverse(rings);
    return rings;
}

xPolyDataPtr Close(const Rings& rings, const vec3f& up) {
    constexpr float Dome = 0.05f;
    const vec3f below = Middle(rings.front()), above = Middle(rings.back()) + up * Dome;
    return MakeSurface(rings, &below, &above);
}

}  // namespace

xPolyDataPtr MakeBaseSleeve(xPolyData* base, const Seat& seat, float wall) {
    constexpr double UnderTop = 0.8, Over = 0.05;
    constexpr float OverShoulder = 0.02f;
    Rings rings = FindOutlines(base, seat, wall, Over, UnderTop);
    Ring foot = rings.front();
    // The copy of the lowest ring slides along the axis to 0.02 above the platform: from a height
    // of 0.05 it moves down by 0.03.
    for (vec3f& p : foot) p -= seat.axis * (dot(p - seat.platform, seat.axis) - OverShoulder);
    rings.insert(rings.begin(), std::move(foot));
    return Close(rings, seat.axis);
}

float FindNeck(xPolyData* body, const Seat& seat, float high) {
    constexpr double Over = 0.3, Step = 0.2, Far = 12, UnderTop = 0.1;
    constexpr int Ways = 72;
    const Frame frame(seat.platform, seat.axis);
    const auto surface = body->polygon_tree();
    // This is also the result when no ray finds a second wall, or when `high` is too small for the
    // loop to start.
    double thinnest = Far;
    for (double height = Over; height < high - UnderTop; height += Step)
        for (int i = 0; i < Ways; ++i) {
            const double angle = 2 * std::numbers::pi * i / Ways;
            const vec3d from(frame.Out({0, 0, height})), way = frame.x * std::cos(angle) + frame.y * std::sin(angle);
            const auto inside = surface->first_hit({from, way}, 0, Far);
            if (!inside) return 0;
            constexpr double Past = 0.01;
            // Starting a little behind the first hit keeps the same surface from being found
            // again.
            const auto outside = surface->first_hit({from, way}, inside.t + Past, Far);
            if (outside) thinnest = std::min<double>(thinnest, outside.t - inside.t);  // else it runs along the bar
        }
    return static_cast<float>(thinnest);
}

float FindOpenShoulder(xPolyData* body, std::span<const vec3f> edge) {
    const auto surface = body->polygon_tree();
    float widest = 0;
    // Squares are compared, with one root at the end. An empty edge gives 0.
    for (const vec3f& p : edge) widest = std::max(widest, surface->closest(p).distance2);
    return std::sqrt(widest);
}

}  // namespace abutments
