/*
 * Offsets a curve within its plane and writes one resulting path back into the same points. The
 * points are moved so that their centre is the origin and the axis points up, scaled for
 * ClipperLib, which calculates in integers, offset there, and carried back through the inverse of
 * the same transform. Differences in height are lost on the way, because the result is built with
 * the lowest z alone.
 */
#include "VexelCAD/library/curves/shape/CurveOffset.h"

#include <vtkTransform.h>

#include "VexelCAD/library/curves/points/write.h"
#include "VexelCAD/library/curves/shape/clipper_paths.h"
#include "VexelCAD/library/math/Transforms.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

namespace xMeshLibrary {

void CurveOffset(vtkPoints* points, const float* axis, float offset, ClipperLib::JoinType join, float scale,
                 float cleanDistance, int* pathCount, ClipperLib::EndType end) {
    // ClipperLib measures the arc tolerance in scaled units: at scale 1000, round joins may stray
    // from the true arc by 0.00025 of the curve's units.
    constexpr double MiterLimit = 2, ArcTolerance = 0.25;
    constexpr float Up[3] = {0, 0, 1};
    // Also keeps min_element from yielding an end iterator that would be dereferenced. The
    // caller's pathCount stays as it was.
    if (!points || points->GetNumberOfPoints() == 0) return;
    double center[3];
    PointsCenter(points, center);
    vtkNew<vtkTransform> toPlane;
    toPlane->PostMultiply();
    toPlane->Translate(-center[0], -center[1], -center[2]);
    if (axis) xMathLibrary::Vector2VectorTransformation(axis, Up, toPlane);
    TransformPoints(points, toPlane, false);
    const auto all = ml::vtk::range::points(points);
    const float lowest =
        std::min_element(all.begin(), all.end(), [](const auto& a, const auto& b) { return a.z < b.z; })->z;

    ClipperLib::Path path = ml::clipper::to_path(all, scale);
    ClipperLib::Paths found;
    ClipperLib::ClipperOffset clipper(MiterLimit, ArcTolerance);
    // Distances need the same scale as the coordinates: 0.01 at scale 1000 becomes 10.
    const double clean = static_cast<double>(cleanDistance) * scale;
    if (end == ClipperLib::etClosedPolygon) {
        ClipperLib::CleanPolygon(path, clean);
        ClipperLib::Paths simple;
        // Splits a curve that crosses itself into simple outlines before the offset. An open line
        // encloses nothing, so it skips this.
        ClipperLib::SimplifyPolygon(path, simple, ClipperLib::pftNonZero);
        clipper.AddPaths(simple, join, end);
    } else {
        clipper.AddPath(path, join, end);
    }
    clipper.Execute(found, static_cast<double>(offset) * scale);
    if (end == ClipperLib::etClosedPolygon) {
        // Offsetting can make outlines overlap again and leave tiny edges, hence a second round on
        // the result.
        ClipperLib::SimplifyPolygons(found, ClipperLib::pftNonZero);
        ClipperLib::CleanPolygons(found, clean);
    }
    // Counted before one path is picked, so the caller can tell when the curve has vanished (0) or
    // come apart (2 or more).
    if (pathCount) *pathCount = static_cast<int>(found.size());
    ml::write_points(ml::clipper::from_path(ml::clipper::first_of(found), scale, lowest), points);
    TransformPoints(points, toPlane, true);
}

void CurveOffset(vtkPoints* points, const float* axis, float offset, float scale, float cleanDistance, int* pathCount) {
    CurveOffset(points, axis, offset, ClipperLib::jtRound, scale, cleanDistance, pathCount,
                ClipperLib::etClosedPolygon);
}

}  // namespace xMeshLibrary
