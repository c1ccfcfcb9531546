#pragma once

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Lays curves on a mesh: the result runs over its surface, from edge to edge. The mesh keeps the tables that this
/// needs, so that further curves are quick; Build makes them ahead of time.
class xProjectCurveToMesh {
public:
    void Build(xPolyData* mesh);
    /// A curve whose last point repeats its first is closed; the result doesn't repeat it. Fewer than two points give
    /// none. Without a mesh the result stays as it was.
    void Project(xPolyData* mesh, vtkPoints* curve, vtkPoints* result);
};

/// For each point of the mesh its distance to a closed curve on the surface: negative to the right of the curve, seen
/// from outside, and on everything that the curve doesn't touch. After a failure `scalars` are as they were. The curve
/// needs three points and may repeat the first.
Status CurveToScalars(xPolyData* mesh, vtkPoints* curve, std::vector<float>& scalars, Job& job = Job::Silent());

}  // namespace xMeshLibrary
