/*
 * Answers how much of one set of points lies inside a closed curve or a closed mesh, and whether
 * points are flat. For curves, copies are turned so that the viewing direction becomes z, and each
 * point is tested in x and y alone; the three public curve tests all rest on that one count. For
 * meshes, points near the surface are set apart first, and the others are decided by rays against
 * a search tree.
 */
#include "VexelCAD/library/curves/shape/InsideTests.h"

#include <vtkTransform.h>

#include <random>

#include "VexelCAD/library/curves/points/best.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {
namespace {

using ml::vec3d;
using ml::vec3f;

/// By the number of edges beside the point, in x and y.
bool IsInside(const vec3f& p, std::span<const vec3f> curve) {
    bool inside = false;
    for (std::size_t i = 0, before = curve.size() - 1; i < curve.size(); before = i++) {
        const vec3f &a = curve[i], &b = curve[before];
        // Counts the edges to the right of the point; an odd number means inside. For the square
        // from 0 to 4, the point (1, 1) has only the edge at x = 4 to its right. Level edges fail
        // the first test, so the division is never by zero, and a repeated end point changes
        // nothing.
        if ((p.y < a.y) != (p.y < b.y) && p.x < (p.y - a.y) * (b.x - a.x) / (b.y - a.y) + a.x) inside = !inside;
    }
    return inside;
}

long CountInside(vtkPoints* points, vtkPoints* curve, const float* direction) {
    if (!points || !curve || points->GetNumberOfPoints() == 0 || curve->GetNumberOfPoints() < 3) return 0;
    // Copies, so that turning them leaves the caller's points alone. Both get the same turn, or
    // they would no longer fit each other.
    vtkNew<vtkPoints> seenPoints, seenCurve;
    CopyPoints(points, seenPoints);
    CopyPoints(curve, seenCurve);
    if (direction) {
        constexpr float Up[3] = {0, 0, 1};
        vtkNew<vtkTransform> turn;
        xMathLibrary::Vector2VectorTransformation(direction, Up, turn);
        TransformPoints(seenPoints, turn, false);
        TransformPoints(seenCurve, turn, false);
    }
    const auto all = ml::vtk::range::points(seenPoints), loop = ml::vtk::range::points(seenCurve);
    return ml::alg::sum_of<long>(static_cast<long>(all.size()),
                                 [&](long i) { return static_cast<long>(IsInside(all[i], loop)); });
}

/// By the number of times that a ray from the point passes the surface. One that meets an edge tells nothing.
bool IsInside(const vec3f& p, const ml::rtree::triangles& tree, std::mt19937& random) {
    constexpr int Tries = 20;
    bool isInside = false;
    for (int i = 0; i < Tries; ++i) {
        std::normal_distribution<double> any;
        // Three normal values give a direction without preference for any side. A ray without hits
        // ends the search at once as outside; if every try meets an edge, the last one decides.
        const auto hits = tree.hits({vec3d(p), vec3d(any(random), any(random), any(random))});
        isInside = hits.size() % 2 == 1;
        if (std::all_of(hits.begin(), hits.end(),
                        [](const auto& hit) { return hit.where == ml::geom::feature::inside; }))
            break;
    }
    return isInside;
}

}  // namespace

bool IsAtLeastOnePointInsideClosedCurve(vtkPoints* points, vtkPoints* curve, const float* direction) {
    return CountInside(points, curve, direction) > 0;
}

float PercentageOfPointsInsideClosedCurve(vtkPoints* points, vtkPoints* curve, const float* direction) {
    const long inside = CountInside(points, curve, direction);
    // The zero case comes first because it also covers missing or empty points, which must not be
    // read or divided by.
    return inside == 0 ? 0 : static_cast<float>(inside) / static_cast<float>(points->GetNumberOfPoints());
}

bool AreAllPointsInsideClosedCurve(vtkPoints* points, vtkPoints* curve, const float* direction, float minimumPart) {
    // Needed although the count checks the same: unusable input gives a part of 0, which would
    // pass a `minimumPart` of 0.
    if (!points || !curve || points->GetNumberOfPoints() == 0 || curve->GetNumberOfPoints() < 3) return false;
    return PercentageOfPointsInsideClosedCurve(points, curve, direction) >= minimumPart;
}

std::vector<int> AreMeshPointsInsideAnotherMesh(xPolyData* mesh, xPolyData* other, bool) {
    // A squared distance, 0.01 times 0.01.
    constexpr float Near2 = 1e-4f;
    const auto all = mesh->Points();
    const auto tree = other->polygon_tree();
    // Starts at 0, which stands for near the surface and stays for points that the tree finds
    // close. Then 1 is inside and -1 outside.
    std::vector<signed char> states(all.size());
    ml::alg::parallel_blocks(static_cast<long>(all.size()), 256, [&](long begin, long end) {
        // One generator per block, so that threads share none; seeded with the block's start, it
        // gives the same rays for the same blocks.
        std::mt19937 random(static_cast<unsigned>(begin));
        for (long i = begin; i < end; ++i)
            if (!tree->closest(all[i], Near2)) states[i] = IsInside(all[i], *tree, random) ? 1 : -1;
    });
    const auto count = [&](int state) { return static_cast<int>(std::count(states.begin(), states.end(), state)); };
    return {count(1), count(0), count(-1)};
}

bool ArePointsFlat(vtkPoints* points) {
    constexpr double Flat = 0.1;
    const auto all = ml::vtk::range::points(points);
    // Three points or fewer always share a plane.
    if (all.size() < 4) return true;
    const vec3d o(all[0]), normal = normalized(cross(vec3d(all[1]) - o, vec3d(all[2]) - o));
    return std::all_of(all.begin(), all.end(),
                       [&](const vec3f& p) { return std::abs(dot(vec3d(p) - o, normal)) <= Flat; });
}

}  // namespace xMeshLibrary
