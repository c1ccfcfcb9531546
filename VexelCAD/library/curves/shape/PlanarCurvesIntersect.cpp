/*
 * Brings two closed curves into one plane, turns them into integer polygons and clips them against
 * each other. Both public functions first refuse missing or too short curves, then build an
 * Intersection, whose constructor does the whole computation and keeps the transform, the two
 * polygons and their common parts. One function carries those parts back into space; the other
 * compares areas directly on the integer grid.
 */
#include "VexelCAD/library/curves/shape/PlanarCurvesIntersect.h"

#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/curves/shape/clipper_paths.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

namespace xMeshLibrary {
namespace {

struct Intersection {
    vtkNew<vtkTransform> toPlane;
    ClipperLib::Path first, second;
    ClipperLib::Paths common;

    Intersection(vtkPoints* a, vtkPoints* b, const float* normal, float scale) {
        constexpr float Up[3] = {0, 0, 1};
        double center[3];
        PointsCenter(a, center);
        toPlane->PostMultiply();
        // PostMultiply makes each further step act after the earlier ones, so the centre reaches
        // the origin before the turn. Both curves must go through this same transform to keep
        // their relative position.
        toPlane->Translate(-center[0], -center[1], -center[2]);
        if (normal) xMathLibrary::Vector2VectorTransformation(normal, Up, toPlane);
        const auto path = [&](vtkPoints* curve) {
            vtkNew<vtkPoints> flat;
            CopyPoints(curve, flat);
            TransformPoints(flat, toPlane, false);
            // The grid has no z, so heights left after the turn are dropped. With a scale of
            // 10,000, x = 1.23456 becomes 12346.
            return ml::clipper::to_path(ml::vtk::range::points(flat), scale);
        };
        first = path(a);
        second = path(b);
        ClipperLib::Clipper clipper;
        // Paths without an area are refused, and then nothing is common.
        if (clipper.AddPath(first, ClipperLib::ptSubject, true) && clipper.AddPath(second, ClipperLib::ptClip, true))
            clipper.Execute(ClipperLib::ctIntersection, common, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    }
};

bool AreCurves(vtkPoints* a, vtkPoints* b) {
    return a && b && a->GetNumberOfPoints() > 2 && b->GetNumberOfPoints() > 2;
}

}  // namespace

std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>> PlanarCurvesIntersect(vtkPoints* first,
                                                                                     vtkPoints* second,
                                                                                     const float* normal, float scale) {
    std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>> curves;
    if (!AreCurves(first, second)) return curves;
    const Intersection both(first, second, normal, scale);
    for (const ClipperLib::Path& path : both.common) {
        curves.emplace_back(vtkPoints::New());
        // Starting from z = 0, the results land in the plane through the first curve's centre.
        ml::write_points(ml::clipper::from_path(path, scale, 0), curves.back().get());
        TransformPoints(curves.back().get(), both.toPlane, true);
    }
    return curves;
}

bool PlanarCurvesIntersectArea(vtkPoints* first, vtkPoints* second, const float* normal, float scale) {
    if (!AreCurves(first, second)) return false;
    const Intersection both(first, second, normal, scale);
    if (both.common.empty()) return true;
    const auto area = [](const ClipperLib::Path& path) { return std::abs(ClipperLib::Area(path)); };
    // A curve inside the other is itself the common part, so the areas are equal and the answer is
    // false. Squares of area 4 and 1 that share 0.5 give 1 > 0.5, true.
    return std::min(area(both.first), area(both.second)) > area(both.common[0]);
}

}  // namespace xMeshLibrary
