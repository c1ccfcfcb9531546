#pragma once

#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class vtkPoints;
class vtkPolyData;
class xPolyData;

namespace xMeshLibrary {

/// Takes away boundary edges shorter than `length`. `collapse`: merges their ends and leaves the other points alone.
/// Otherwise the mesh points nearest to the curves' are drawn together where they are closer than that. Does nothing
/// for curves without lines. The mesh may be passed as its own curves.
Status CollapseBoundaryEdges(xPolyData* mesh, xPolyData* curves, float length, bool collapse);

/// Divides the boundary edges between consecutive points of the loop into pieces of about `spacing`, where they are at
/// least twice as long, and keeps the largest piece of the mesh. Loop points lie on mesh points.
void BoundaryPointsSubSample(vtkPoints* loop, xPolyData* mesh, float spacing);
/// The same with as many pieces in the whole loop.
void BoundaryPointsSubSample(vtkPoints* loop, xPolyData* mesh, long long count);

/// Thins out the mesh points nearest to the given ones, and no others, while edges stay below `maximumEdgeLength`.
/// A cancel leaves the mesh as it was.
void DecimateBoundary(xPolyData* mesh, vtkPoints* points, double maximumEdgeLength, Job& job = Job::Silent());

}  // namespace xMeshLibrary

namespace ml::vtk::poly {

/// Merges the ends of boundary edges up to `length` long; one end keeps its place. Points with a non-zero byte in
/// `mask` and their neighbours stay; the bytes follow their points. Edges that become short by that stay.
Status collapse_short_boundary_edges(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask,
                                     float length);

}  // namespace ml::vtk::poly
