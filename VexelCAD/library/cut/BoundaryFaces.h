#pragma once

#include "VexelCAD/library/ml/topology.h"

class vtkIdList;
class vtkPoints;
class xPolyData;

/// Edits of the triangles along one border of a mesh. The border is given by its points, each standing for the nearest
/// mesh point, or by their ids. Attributes go along. A table of the triangles around each point can be passed in.
namespace xMeshLibrary {

/// Cuts off what hangs on the rest by a single edge: flaps, lobes, and triangles with two edges on the border. Of the
/// two parts that such an edge divides, the one with less border goes. Other pieces of the mesh stay.
void PruneBoundaryEars(xPolyData* mesh, vtkPoints* loop);
void PruneBoundaryEars(xPolyData* mesh, vtkPoints* loop, xPolyData* output);
void PruneBoundaryEars(xPolyData* mesh, vtkIdList* loop, xPolyData* output);
void PruneBoundaryEars(xPolyData* mesh, const ml::topology::point_poly_connectivity* around, vtkIdList* loop,
                       xPolyData* output);

/// Divides the third edge of triangles that have two edges on the border, which itself stays as it is. Of two such
/// triangles in a row the second is left, and so is one at the first point of the list. `outputReady`: the output holds
/// the same mesh already.
void SplitTwoEdgesBoundaryFace(xPolyData* mesh, vtkPoints* loop);
void SplitTwoEdgesBoundaryFace(xPolyData* mesh, vtkPoints* loop, xPolyData* output, bool outputReady);
void SplitTwoEdgesBoundaryFace(xPolyData* mesh, vtkIdList* loop, xPolyData* output, bool outputReady);
void SplitTwoEdgesBoundaryFace(xPolyData* mesh, const ml::topology::point_poly_connectivity* around, vtkIdList* loop,
                               xPolyData* output, bool outputReady);

/// Takes away the triangles that touch the longest border. They go to `removed`, which may be null.
void RemoveBoundaryFaces(xPolyData* mesh, xPolyData* removed);

}  // namespace xMeshLibrary
