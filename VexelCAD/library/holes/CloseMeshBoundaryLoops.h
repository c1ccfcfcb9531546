#pragma once

#include "VexelCAD/library/holes/FixMeshFaceOrientations.h"
#include "VexelCAD/library/mesh/xPolyData.h"

class vtkPoints;

namespace xMeshLibrary {

/// The mesh is lines, and all of them are closed.
bool AreCurvesClosed(xPolyData* curves);

/// A copy with all holes closed; empty for an empty mesh. `edgeLength` is for FillAllHoles.
Result<xPolyDataPtr> CloseMeshBoundaryLoops(xPolyData* mesh, TMeshFaceOrientationBoundaryClosureMode mode,
                                            float edgeLength, Job& job = Job::Silent());
/// The same with flat lids. A rim whose points lie on a line stays open.
xPolyDataPtr CloseMeshBoundaryLoopsSimpleFlat(xPolyData* mesh);

/// The rim nearest to the points, without repeating its first one. A closed mesh leaves `loop` as it was.
void ClosestBoundaryLoop(xPolyData* mesh, vtkPoints* loop, vtkPoints* points);
void ClosestBoundaryLoop(xPolyData* mesh, vtkPoints* loop, const float* point);

}  // namespace xMeshLibrary
