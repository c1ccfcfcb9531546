/*
 * Finds the places on curves that lie nearest to a point, to a ray, or across a direction. The
 * first two share one search over all pieces of a polyline: each passes in a function that returns
 * the best place on one piece with its squared distance, and the smallest wins. Calculation is in
 * double, and the result is narrowed only when written. The third moves copies of the curves into
 * a common frame and returns one point number per curve.
 */
#include "VexelCAD/library/curves/points/ClosestOnPolyLine.h"

#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;

void Write(const vec3d& point, const std::variant<double*, float*>& out) {
    std::visit(
        [&](auto* p) {
            for (int i = 0; i < 3; ++i) p[i] = static_cast<std::remove_pointer_t<decltype(p)>>(point[i]);
        },
        out);
}

struct Near {
    vec3d point;
    double distance2 = std::numeric_limits<double>::max();
};

/// `nearest(a, b)` looks at one piece. A single point is a piece without length.
template <class Nearest>
Near Search(std::span<const vec3f> curve, bool closed, Nearest&& nearest) {
    Near best;
    const auto look = [&](const vec3f& a, const vec3f& b) {
        // On a tie the earlier piece stays. The starting distance is the largest there is, so the
        // first piece with an ordinary distance replaces it.
        if (const Near n = nearest(vec3d(a), vec3d(b)); n.distance2 < best.distance2) best = n;
    };
    if (curve.size() == 1) look(curve[0], curve[0]);
    for (std::size_t i = 1; i < curve.size(); ++i) look(curve[i - 1], curve[i]);
    // With two points the closing piece would be the same segment again.
    if (closed && curve.size() > 2) look(curve.back(), curve.front());
    return best;
}

vec3d OnSegment(const vec3d& p, const vec3d& a, const vec3d& b) {
    const double size2 = distance2(a, b);
    // A piece without length would divide by zero, so its start is the answer. For p = (3,1,0) and
    // a piece from the origin to (2,0,0), 6 / 4 is held at 1, which gives (2,0,0).
    return size2 > 0 ? a + std::clamp(dot(p - a, b - a) / size2, 0., 1.) * (b - a) : a;
}

}  // namespace

void FindClosestPointOnPolyLine(vtkPoints* curve, const std::variant<const double*, const float*>& position,
                                const std::variant<double*, float*>& point, bool closed) {
    const auto all = ml::vtk::range::points(curve);
    // `point` stays untouched for an empty curve.
    if (all.empty()) return;
    const vec3d p = std::visit([](const auto* q) { return vec3d(q); }, position);
    const Near best = Search(all, closed, [&](const vec3d& a, const vec3d& b) {
        const vec3d foot = OnSegment(p, a, b);
        return Near{foot, distance2(foot, p)};
    });
    Write(best.point, point);
}

double FindClosestPointOnPolyLine(vtkPoints* curve, const ml::rtree::ray& ray,
                                  const std::variant<double*, float*>& point, bool closed) {
    const auto all = ml::vtk::range::points(curve);
    if (all.empty()) return std::numeric_limits<double>::max();
    const double size2 = length2(ray.direction);
    const auto onRay = [&](const vec3d& p) {
        // Divided by the squared length, so the direction needn't be a unit vector. Without a
        // length the ray is just its origin.
        const double t = size2 > 0 ? dot(p - ray.origin, ray.direction) / size2 : 0;
        return ray.origin + std::max(0., t) * ray.direction;
    };
    const Near best = Search(all, closed, [&](const vec3d& a, const vec3d& b) {
        const vec3d way = b - a, w = ray.origin - a;
        // The squared area between both directions, which falls to zero as they become parallel.
        // The limit below is relative, so it depends on the angle and not on the lengths. A ray
        // from the origin along x and a piece from (2,-1,1) to (2,3,1) give s = 4 / 16 and the
        // place (2,0,1), at distance 1.
        const double along = dot(way, ray.direction), way2 = length2(way), area2 = size2 * way2 - along * along;
        // The place on the segment's whole line, held within the segment; if the ray begins beyond, from its origin.
        const double s =
            area2 > 1e-12 * size2 * way2 ? (size2 * dot(way, w) - along * dot(ray.direction, w)) / area2 : 0;
        vec3d foot = a + std::clamp(s, 0., 1.) * way;
        // The ray has no points behind its origin, so there the piece's nearest place to the
        // origin counts.
        if (dot(foot - ray.origin, ray.direction) < 0) foot = OnSegment(ray.origin, a, b);
        return Near{foot, distance2(foot, onRay(foot))};
    });
    Write(best.point, point);
    return std::sqrt(best.distance2);
}

std::vector<long long> FindClosestPointAlongTangent(const std::vector<vtkPoints*>& curves, const float* center,
                                                    const float* axis, long long start, float* tangent) {
    if (curves.empty()) return {};
    vec3f middle;
    if (center)
        middle = vec3f(center);
    else
        PointsCenter(curves[0], middle.data());
    constexpr float Up[3] = {0, 0, 1};
    vtkNew<vtkTransform> frame;
    // Later steps then act after earlier ones, so the centre is at the origin before the axis is
    // turned up.
    frame->PostMultiply();
    frame->Translate(-middle.x, -middle.y, -middle.z);
    if (axis) xMathLibrary::Vector2VectorTransformation(axis, Up, frame);
    TransformNormals(tangent, 1, frame, false);
    tangent[2] = 0;
    const vec3f flat = normalized(vec3f(tangent)), across(-flat.y, flat.x, 0);
    // The caller's tangent is replaced by its flat unit form in the new frame, not in the
    // coordinates it came in.
    std::copy_n(flat.data(), 3, tangent);

    vtkNew<vtkPoints> seen;
    const auto look = [&](vtkPoints* curve) {
        // One scratch list serves all curves, so the input stays as it was, and a returned range
        // holds only until the next call.
        CopyPoints(curve, seen);
        TransformPoints(seen, frame, false);
        return ml::vtk::range::points(seen);
    };
    std::vector<long long> found{start};
    vec3f from;
    // A start outside the curve leaves `from` at its default, yet still stands first in the
    // result.
    if (const auto first = look(curves[0]); start >= 0 && start < static_cast<long long>(first.size()))
        from = first[start];
    for (std::size_t i = 1; i < curves.size(); ++i) {
        look(curves[i]);
        // Each curve is searched from the same starting point, not from the previous curve's hit,
        // so errors don't add up along the row.
        found.push_back(FindClosestPointOnLine(seen, from.data(), across.data(), Up));
    }
    return found;
}

}  // namespace xMeshLibrary
