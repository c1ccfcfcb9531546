#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"

class vtkPoints;

/// Closing holes, in place. After a failure or a cancel the mesh is as it was; otherwise it holds points and triangles
/// only. Where the border touches itself in a point, the triangles there are taken out first.
namespace xMeshLibrary {

struct HoleOptions {
    float edgeLength = 0;      ///< above 0 the rims are first thinned to edges up to that length
    bool taut = false;         ///< holes with a rim of more than 5 mm are drawn taut, not led on as the surface bends
    bool keepLongest = false;  ///< the hole with the longest rim stays open
};

/// Closes every hole. Triangles at edges that three or more share go when a hole can't be closed for them. Fails when
/// one stays open all the same.
Status FillAllHoles(xPolyData* mesh, const HoleOptions& options = {}, Job& job = Job::Silent());

/// Adds what would close each hole to `patches`. The mesh keeps its holes, with thinned rims.
Status FillAllHolesPatches(xPolyData* mesh, float edgeLength, bool, xPolyData* patches, Job& job = Job::Silent());

/// Closes the holes whose rims are free: without a point whose byte in `protection`, one a point, isn't 0.
Status FillHoles(xPolyData* mesh, std::vector<unsigned char>& protection, Job& job = Job::Silent());
/// Frees the points of the mesh nearest to `marks`, thins the mesh there, and closes the holes with free rims.
Status FillHoles(xPolyData* mesh, vtkPoints* marks, float, bool fairing, Job& job = Job::Silent());
Status FillHoles(xPolyData* mesh, const std::vector<xPolyDataPtr>& marks, float, bool fairing,
                 Job& job = Job::Silent());

/// Closes each hole with a flat lid between the rim's points.
void FillHolesByTriangulateOnPlaneContour(xPolyData* input, xPolyData* output);

}  // namespace xMeshLibrary
