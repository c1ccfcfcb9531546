/*
 * Finds a mesh's longest border as a curve and brings two closed curves into step, working on the
 * point lists in place.
 */
#include "VexelCAD/library/deform/loops.h"

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/Points.h"

namespace xMeshLibrary {

vtkSmartPointer<vtkPoints> LongestBorder(xPolyData* mesh) {
    const xPolyDataPtr border = MakePolyData();
    BoundaryEdges(mesh, border.get());
    // Without this a closed mesh would go on to the curve extraction with no lines.
    if (!border->HasPointsLines()) return nullptr;
    ExtractLongestCurve(border.get(), false);
    return border->HasPoints() ? border->GetPoints() : nullptr;
}

void MatchLoops(vtkPoints* leader, vtkPoints* follower, const float* axis) {
    CheckPointsOrientationAndTangentShift({follower, leader}, nullptr, axis, false, true, false, true);
    // New points can have another nearest pair.
    for (int round = 0; round < 3; ++round) {
        const auto [l, f] = FindClosestPairBetweenPoints(leader, follower);
        // Shifting comes before resampling, so that the new points are laid out from the nearest
        // pair. Resampling ends each round, so the curves leave with matching counts.
        ShiftPoints(leader, l);
        ShiftPoints(follower, f);
        PointsClosedEquallyResampled(leader, follower);
    }
}

}  // namespace xMeshLibrary
