#pragma once

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkPoints;
class xPolyData;

/// Skins of even triangles over closed loops. After a failure or a cancel outputs are as they were.
namespace xMeshLibrary {

/// Remeshes a patch, or what fills the closed line of a mesh without triangles, to this edge length and smooths it,
/// first coarsely. `keepBorder`: points on the border stay in their place. The output may be the input.
Status MinimalSurface(xPolyData* input, double edgeLength, int smoothing, xPolyData* output, bool keepBorder,
                      Job& job = Job::Silent());
Status MinimalSurface(vtkPoints* loop, double edgeLength, int smoothing, xPolyData* output, bool keepBorder,
                      Job& job = Job::Silent());

/// Closes a loop on the mesh's border with such a skin. It starts as `rings` rings around the loop's middle. The loop
/// may be turned round.
Status TriangulateContourByMinimalSurfaceAndMerge(vtkPoints* contour, xPolyData* mesh, unsigned rings,
                                                  unsigned smoothing, Job& job = Job::Silent());
/// The same for every line of a mesh.
Status TriangulateContoursByMinimalSurfaceAndMerge(xPolyData* contours, xPolyData* mesh, unsigned rings,
                                                   unsigned smoothing, Job& job = Job::Silent());

/// The height field that runs smoothly through a closed curve, measured along the axis, and beyond it to a ring around
/// the mesh.
Status FitSurfaceOnPoints(xPolyData* mesh, xPolyData* output, vtkPoints* curve, const float* axis);

}  // namespace xMeshLibrary
