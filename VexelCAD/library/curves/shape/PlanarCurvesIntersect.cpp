#include "VexelCAD/library/curves/shape/PlanarCurvesIntersect.h"

#include <vtkTransform.h>

#include <polyclipping/clipper.hpp>

#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

namespace xMeshLibrary {
namespace {

struct Intersection {
    vtkNew<vtkTransform> toGrid;
    ClipperLib::Path first, second;
    ClipperLib::Paths common;

    Intersection(vtkPoints* a, vtkPoints* b, const float* normal, float scale) {
        constexpr float Up[3] = {0, 0, 1};
        double center[3];
        PointsCenter(a, center);
        toGrid->PostMultiply();
        toGrid->Translate(-center[0], -center[1], -center[2]);
        if (normal) xMathLibrary::Vector2VectorTransformation(normal, Up, toGrid);
        toGrid->Scale(scale, scale, scale);
        first = Path(a);
        second = Path(b);
        ClipperLib::Clipper clipper;
        // Paths without an area are refused, and then nothing is common.
        if (clipper.AddPath(first, ClipperLib::ptSubject, true) && clipper.AddPath(second, ClipperLib::ptClip, true))
            clipper.Execute(ClipperLib::ctIntersection, common, ClipperLib::pftNonZero, ClipperLib::pftNonZero);
    }

private:
    ClipperLib::Path Path(vtkPoints* curve) {
        vtkNew<vtkPoints> copy;
        CopyPoints(curve, copy);
        TransformPoints(copy, toGrid, false);
        ClipperLib::Path path;
        for (const ml::vec3f& p : ml::vtk::range::points(copy))
            path.emplace_back(static_cast<ClipperLib::cInt>(p.x), static_cast<ClipperLib::cInt>(p.y));
        return path;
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
        for (const auto& p : path)
            curves.back()->InsertNextPoint(static_cast<double>(p.X), static_cast<double>(p.Y), 0);
        TransformPoints(curves.back().get(), both.toGrid, true);
    }
    return curves;
}

bool PlanarCurvesIntersectArea(vtkPoints* first, vtkPoints* second, const float* normal, float scale) {
    if (!AreCurves(first, second)) return false;
    const Intersection both(first, second, normal, scale);
    if (both.common.empty()) return true;
    const auto area = [](const ClipperLib::Path& path) { return std::abs(ClipperLib::Area(path)); };
    return std::min(area(both.first), area(both.second)) > area(both.common[0]);
}

}  // namespace xMeshLibrary
