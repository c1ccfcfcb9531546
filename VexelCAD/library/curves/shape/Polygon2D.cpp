/*
 * Measures and analyses point sets as flat polygons: area, running direction with a good starting
 * point, convex outline, and circles that touch the corners from inside. The direction test with a
 * centre and normal only builds a frame and leaves the decision to the overload that takes a
 * transform. That overload works on a flattened copy, so the caller's curve stays as it is. The
 * hull and the circle centres go to output sets that the caller provides.
 */
#include "VexelCAD/library/curves/shape/Polygon2D.h"

#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/math/Vectors.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/views.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;
using ml::vtk::range::points;

constexpr float Up[3] = {0, 0, 1}, Right[3] = {1, 0, 0};

}  // namespace

float Polygon2DArea(const float* all, long long count, int stride) {
    if (!all || count < 3) return 0;
    const auto corner = [&](long i) { return all + i * stride; };
    // Adds a signed strip between each edge and the y axis, with the closing edge coming first at
    // i = 0. The unit square (0,0), (1,0), (1,1), (0,1) gives 0 + 0 - 2 + 0 = -2, so the area is
    // 1. The sign depends only on the direction and is dropped.
    const double twice = ml::alg::sum_of<double>(static_cast<long>(count), [&](long i) {
        const float *const a = corner(i > 0 ? i - 1 : count - 1), *const b = corner(i);
        return (static_cast<double>(a[1]) - b[1]) * (static_cast<double>(a[0]) + b[0]);
    });
    return static_cast<float>(std::abs(twice) / 2);
}

float Polygon2DArea(vtkPoints* set) {
    return set ? Polygon2DArea(GetPointsBuffer(set), set->GetNumberOfPoints(), 3) : 0;
}

bool PointsCWCCW(vtkPoints* curve, const float* center, const float* normal, const float* reference, long long& start) {
    vtkNew<vtkTransform> frame;
    frame->PostMultiply();
    frame->Translate(-center[0], -center[1], -center[2]);
    xMathLibrary::Vector2VectorTransformation(normal, Up, frame);
    if (reference) {
        // The reference is given in space, so it has to pass through the first turn before the
        // second one, about z, can be built from it.
        vec3f turned(reference);
        TransformNormals(turned.data(), 1, frame, false);
        xMathLibrary::Vector2VectorTransformation(turned.data(), Right, Up, frame);
    }
    return PointsCWCCW(curve, start, false, frame);
}

bool PointsCWCCW(vtkPoints* curve, long long& start, bool byArea, vtkTransform* toFrame) {
    start = 0;
    if (!curve || curve->GetNumberOfPoints() < 2) return false;
    vtkNew<vtkPoints> flat;
    CopyPoints(curve, flat);
    if (toFrame) TransformPoints(flat, toFrame, false);
    const auto all = points(flat);
    const long count = static_cast<long>(all.size());
    for (vec3f& p : all) p.z = 0;
    // The lowest product of distance and angle wins, so a farther point can beat a nearer one that
    // lies off the axis. For points after the first, distance 4 at angle 0 scores (2 + 1) * 1 = 3,
    // and distance 1 at angle 1 scores 2 * 2 = 4.
    const auto best = ml::alg::lowest_score<float>(count, [&](long i) {
        const float away = length(all[i]);
        return ((i > 0 || byArea ? std::sqrt(away) : away) + 1) *
               (xMathLibrary::AngleBetweenVectors(all[i].data(), Right) + 1);
    });
    // Without a winner the id is negative, and the curve then starts at its first point.
    start = std::max(0L, best.id);
    // Positive when the step from the previous point to this one runs counter-clockwise about the
    // origin. Summed over the closed curve, it is twice the signed area.
    const auto turn = [&](long i) {
        const vec3d a(all[i > 0 ? i - 1 : count - 1]), b(all[i]);
        return a.x * b.y - a.y * b.x;
    };
    if (byArea) return ml::alg::sum_of<double>(count, turn) > 0;
    // Each step has one vote whatever its size, and the closing step has none. A step straight
    // towards or away from the origin counts as counter-clockwise; a tie returns false.
    return ml::alg::sum_of<long>(count - 1, [&](long i) { return turn(i + 1) >= 0 ? 1L : -1L; }) > 0;
}

void GrahamScanConvexHull2D(vtkPoints* input, vtkPoints* output) {
    if (!input || !output || input->GetNumberOfPoints() < 4) return;
    using point = std::pair<double, double>;
    std::vector<point> all;
    for (const vec3f& p : points(input))
        if (std::isfinite(p.x) && std::isfinite(p.y)) all.emplace_back(p.x, p.y);
    std::sort(all.begin(), all.end());
    // The walks need the points in order from left to right, and without repeats, since a repeated
    // point would never form a turn.
    all.erase(std::unique(all.begin(), all.end()), all.end());

    std::vector<point> hull;
    const auto walk = [&](auto begin, auto end) {
        // The way back must not remove points that the way out has settled, so it only pops down
        // to its own start.
        const std::size_t first = hull.size();
        for (auto p = begin; p != end; ++p) {
            const auto isTurn = [&] {
                const point &a = hull[hull.size() - 2], &b = hull.back();
                return (b.first - a.first) * (p->second - a.second) - (b.second - a.second) * (p->first - a.first) > 0;
            };
            while (hull.size() >= first + 2 && !isTurn()) hull.pop_back();
            hull.push_back(*p);
        }
        hull.pop_back();  // begins the way back
    };
    if (all.size() > 2) {
        walk(all.begin(), all.end());
        walk(all.rbegin(), all.rend());
        // Both walks together run counter-clockwise. For the unit square they give (0,0), (1,0),
        // (1,1), (0,1); reversing all but the first gives (0,0), (0,1), (1,1), (1,0).
        std::reverse(hull.begin() + 1, hull.end());
    }
    std::vector<vec3f> flat;
    for (const auto& [x, y] : hull) flat.emplace_back(static_cast<float>(x), static_cast<float>(y), 0.f);
    ml::write_points(flat, output);
}

void Polygon2DMeanAxisCenterPoints(vtkPoints* set, vtkPoints* tangents, vtkPoints* normals, vtkPoints* centers) {
    const auto all = points(set), inward = points(normals), out = points(centers);
    if (all.size() < 3 || points(tangents).size() != all.size() || inward.size() != all.size() ||
        out.size() != all.size())
        return;
    const long count = static_cast<long>(all.size());
    ml::alg::parallel_for(
        count,
        [&](long k) {
            const vec3d p(all[k]), n = normalized(vec3d(inward[k]));
            double radius = std::numeric_limits<float>::max();
            for (long i = 0; i < count; ++i) {
                const vec3d d = vec3d(all[i]) - p;
                // Radius of the circle through p and this corner whose centre lies on the normal.
                // For p = (0,0), n = (0,1) and the corner (1,1) it is 2 / 2 = 1. Corners behind p
                // give a negative value and p itself gives 0 / 0, which fails the comparison, so
                // neither counts.
                const double r = length2(d) / (2 * dot(d, n));
                if (r >= 0 && r < radius) radius = r;
            }
            out[k] = radius < std::numeric_limits<float>::max() ? vec3f(p + radius * n) : vec3f();
        },
        64);
    centers->Modified();
}

}  // namespace xMeshLibrary
