/*
 * Makes a cutting surface around a closed curve from an inner strip, an outer strip and a lid. The
 * curve is resampled and shifted, offset to both sides, and the three curves, brought to equal
 * point counts, are joined by remeshed strips. The parts are merged into the output and its border
 * is drawn out if asked. The output is first written by the merge, so a failure before it leaves
 * the old contents.
 */
#include "VexelCAD/library/cut/solids/ContourCuttingMesh.h"

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/xPolyLineOffset.h"
#include "VexelCAD/library/holes/ExtrudeMesh.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/TriangulateCurves.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh.h"

namespace xMeshLibrary {
namespace {

void Move(vtkPoints* points, const float* direction, float distance) {
    for (ml::vec3f& p : ml::vtk::range::points(points)) p += ml::vec3f(direction) * distance;
}

/// The strip between two curves, with triangles of an even size.
Status Band(vtkPoints* first, vtkPoints* second, xPolyData* band) {
    using enum ml::csg::remesh_operation_t;
    constexpr ml::csg::remesh_operation_t Steps[] = {split_long_edges, collapse_short_edges, flip_edges,
                                                     smooth_laplacian};
    TriangulateEqualCurves(first, second, band, true, 5);
    // The border is protected during the remeshing, so that the curves along which the strips and
    // the lid meet still match afterwards.
    TProtection border;
    FillBorderProtection(band, border);
    return ml::vtk::poly::remesh(band, band, border, Steps, {3, 0.4f, 10, 0.1f, 7});
}

}  // namespace

Status ContourCuttingMesh(xPolyData* contour, xPolyData* output, float shift, float innerOffset, float outerOffset,
                          bool lowerOuter, float extrusion, const float* direction, int samples, bool withoutCap,
                          int offsetSamples) {
    if (!contour || contour->GetNumberOfPoints() < 3)
        return Fail(Failure::Kind::BadInput, "The curve has too few points.");
    vtkNew<vtkPoints> base, inner, outer;
    SamplePolyLine(contour->GetPoints(), samples + 1, base, true);  // it repeats the first
    // The shift comes before the offsets, so the inner and outer curves inherit it.
    Move(base, direction, shift);
    DuplicateFirstPointIfNotDuplicated(base);
    const auto offset = [&](float distance, vtkPoints* curve) {
        vtkNew<vtkPoints> raw;
        xPolyLineOffset(base, distance, direction, offsetSamples).Update(raw);
        // The curve stays empty when nothing is left of the offset. The check after both calls
        // turns that into a failure.
        if (raw->GetNumberOfPoints() == 0) return;
        // One extra sample is asked for because a closed curve repeats its first point: 100
        // samples give 101 points, and 100 remain once the repeat is removed.
        SamplePolyLine(raw, samples + 1, curve, true);
        RemoveLastPointIfDuplicated(curve);
    };
    // The two calls only read the base and write to separate curves, so they can run side by side.
    ml::thread::invoke([&] { offset(-innerOffset, inner); }, [&] { offset(outerOffset, outer); });
    // The base must stay closed until both offsets are done. Only then does it lose its repeated
    // point, to match the other two.
    RemoveLastPointIfDuplicated(base);
    if (inner->GetNumberOfPoints() == 0 || outer->GetNumberOfPoints() == 0)
        return Fail(Failure::Kind::NoResult, "The curve is too narrow for a band of this width.");
    // Both strips use the base, so any change to the curves' order has to be made before the first
    // strip is built.
    CheckPointsOrientationAndShift({inner, base, outer}, nullptr, direction, nullptr, false, true, false, true);
    if (lowerOuter) Move(outer, direction, -outerOffset);

    vtkNew<xPolyData> innerBand, cap, outerBand;
    // In both calls the curve lying further out comes first, so the two strips are wound alike.
    if (Status made = Band(base, inner, innerBand); !made) return made;
    if (Status made = Band(outer, base, outerBand); !made) return made;
    if (!withoutCap) ContourTriangulateByCenter(inner, cap, 1);
    // Without a lid the cap is an empty mesh here.
    MergeMeshes({innerBand, cap, outerBand}, output, false, false, false, false);
    constexpr int Layers = 20;
    if (extrusion != 0) ExtrudeMesh(output, extrusion, direction, true, withoutCap, Layers);
    return {};
}

}  // namespace xMeshLibrary
