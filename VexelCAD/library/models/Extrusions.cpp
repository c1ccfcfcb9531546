/*
 * Turns an analog's body into a closed solid, lengthened along its direction where access is asked
 * for. CloseExtrusion cleans the body and, if it is open, joins it with a prism that Channel
 * builds from the opening's rim. The result is oriented, checked and then swept by Access.
 * Failures come back as BadInput with the extrusion's name in front.
 */
#include <vtkPoints.h>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/CloseMeshBoundaryLoops.h"
#include "VexelCAD/library/holes/FixMeshFaceOrientations.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/TriangulateCurves.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/models/SweepBody.h"
#include "VexelCAD/library/models/xModelBuilder.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// A prism whose upper end is the body's outermost opening.
xPolyDataPtr Channel(xPolyData* body, const vec3d& direction) {
    constexpr double Length = 1000;
    const xPolyDataPtr rims = MakePolyData();
    xMeshLibrary::BoundaryEdges(body, rims.get());
    xMeshLibrary::ExtractMaxCurveAlongAxis(rims.get(), vec3f(direction).data(), false);
    vtkPoints* const upper = rims->GetPoints();
    // The lower ring copies the upper point by point, so a repeated last point must go before.
    xMeshLibrary::RemoveLastPointIfDuplicated(upper);
    vtkNew<vtkPoints> lower;
    // Goes against `direction`; normalizing makes Length the depth whatever the vector's length.
    for (vtkIdType i = 0; i < upper->GetNumberOfPoints(); ++i)
        lower->InsertNextPoint((vec3d(upper->GetPoint(i)) - normalized(direction) * Length).data());
    const xPolyDataPtr band = MakePolyData();
    xMeshLibrary::TriangulateEqualCurves(upper, lower, band.get(), true, 1);
    return xMeshLibrary::CloseMeshBoundaryLoopsSimpleFlat(band.get());
}

}  // namespace

Result<xPolyDataPtr> xModelBuilder::CloseExtrusion(const Extrusion& extrusion) {
    const auto unusable = [&](const char* why) { return Fail(Failure::Kind::BadInput, extrusion.Name + ": " + why); };
    if (!extrusion.Body || !extrusion.Body->HasPointsPolys()) return unusable("there is no body of the analog.");
    xPolyDataPtr body = MakePolyData();
    xMeshLibrary::CleanPolys(extrusion.Body, body.get(), false);
    if (!xMeshLibrary::IsMeshClosed(body.get())) {
        // Channel needs the rims still open, so it reads `body` before the merge overwrites it.
        const xPolyDataPtr channel = Channel(body.get(), extrusion.Direction);
        const xPolyDataPtr closed = xMeshLibrary::CloseMeshBoundaryLoopsSimpleFlat(body.get());
        xMeshLibrary::MergePolys({closed.get(), channel.get()}, body.get(), true, false);
        xMeshLibrary::CleanPolysWithoutTolerance(body.get(), body.get(), false);
    }
    xMeshLibrary::FixMeshFaceOrientations(body.get(), body.get(), true);
    // Checked again, because closing and merging may still leave gaps.
    if (!xMeshLibrary::IsMeshClosed(body.get())) return unusable("the analog's body isn't closed.");
    if (extrusion.Access <= 0) return body;
    // The unit direction makes Access the length of the sweep.
    auto swept = SweepBody(body.get(), normalized(extrusion.Direction) * extrusion.Access);
    if (!swept) return unusable(swept.error().text.c_str());
    return swept;
}
