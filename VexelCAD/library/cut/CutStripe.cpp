/*
 * Turns a distance along the surface into a cut: the curve's points are led to mesh points, a
 * distance field spreads from these, and the mesh is split where the field passes `distance`.
 */
#include "VexelCAD/library/cut/CutStripe.h"

#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace xMeshLibrary {

Status CutStripeAsDistanceFromCurve(xPolyData* mesh, vtkPoints* curve, float distance, xPolyData* first,
                                    xPolyData* second, bool swap,
                                    std::optional<TComputeDistanceFieldFromPointsMode> mode) {
    if (Status usable = ml::cut::check(mesh); !usable) return usable;
    if (!curve || curve->GetNumberOfPoints() == 0) return Fail(Failure::Kind::BadInput, "The curve has no points.");
    std::vector<long long> seeds;
    PointOnMeshIds(mesh, curve, seeds);
    std::vector<float> field;
    // The field reaches past the line by at least two of the longest edges, so that both ends of
    // an edge the line crosses get a distance. With `distance` 3 and a longest edge of 0.4 the
    // limit is 3.8.
    ComputeDistanceFieldFromPoints(mesh, seeds, field, std::max(0.5f, 2 * MaxMeshEdgeLength(mesh)) + distance, nullptr,
                                   mode);
    using ml::csg::classification;
    return ml::cut::cut(mesh, std::span<const float>(field), distance,
                        swap ? classification::above : classification::below, first, second, true);
}

}  // namespace xMeshLibrary
