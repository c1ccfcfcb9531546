/*
 * Cuts a mesh along a closed curve by way of one value for each point, negative inside the curve.
 * The values come from a polygon function set up from the curve and the viewing direction. The cut
 * then runs where they equal `offset`, so with 2 it lies 2 outside the curve.
 */
#include "VexelCAD/library/cut/ExtractMeshInsideCurve.h"

#include <vtkFloatArray.h>

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/cut/xPolygonOnPlaneFunction.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

void AssignMeshScalarsInsideCurve(xPolyData* mesh, xPolyData* curve, vtkFloatArray* scalars, float* direction,
                                  bool keepMinimum, float /*margin*/, float /*spacing*/) {
    if (!mesh->HasPointsPolys() || !curve->HasPoints()) return;
    if (scalars->GetNumberOfComponents() != 1) scalars->SetNumberOfComponents(1);
    const vtkIdType count = mesh->GetNumberOfPoints();
    // An array that already fits isn't touched, because `keepMinimum` compares with its old
    // values. For that it needs a value for each point beforehand.
    if (scalars->GetNumberOfTuples() != count) scalars->SetNumberOfTuples(count);
    float center[3], up[] = {0, 0, 1};
    PointsCenter(curve->GetPoints(), center);
    vtkNew<xPolygonOnPlaneFunction> polygon;
    polygon->SetPolygon(curve->GetPoints(), center, direction ? direction : up, false, 0.f);
    const auto points = mesh->Points();
    float* const values = scalars->GetPointer(0);
    ml::alg::parallel_for(
        count,
        [&](long i) {
            // Each call has its own copy of the point. The polygon is shared by the threads, so
            // evaluating it must not change it.
            ml::vec3d at(points[i]);
            const float value = static_cast<float>(polygon->EvaluateFunction(at.data()));
            // The smaller value wins, so being inside one curve is enough: -1 from an earlier
            // curve stays when this one gives 2, but gives way to -3.
            values[i] = keepMinimum && !(value < values[i]) ? values[i] : value;
        },
        64);
}

Status ExtractMeshInsideCurve(xPolyData* mesh, xPolyData* curve, xPolyData* output, float* direction, bool outside,
                              float offset, bool withData, float spacing) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    // This also makes sure that the call below doesn't return early for want of curve points and
    // leave the array empty.
    if (!curve || curve->GetNumberOfPoints() < 3)
        return Fail(Failure::Kind::BadInput, "The curve has too few points to enclose anything.");
    vtkNew<vtkFloatArray> scalars;
    AssignMeshScalarsInsideCurve(mesh, curve, scalars, direction, false, offset, spacing);
    using ml::csg::classification;
    return ml::cut::cut(mesh, std::span<const float>(scalars->GetPointer(0), mesh->Points().size()), offset,
                        outside ? classification::above : classification::below, output, nullptr, withData);
}

}  // namespace xMeshLibrary
