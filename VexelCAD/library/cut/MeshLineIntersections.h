#pragma once

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Where the segment from `start` to `end`, three values each, meets the surface, in its order; one through an edge or
/// a point meets every triangle there. Without a crossing the output stays as it was.
void MeshLineIntersections(xPolyData* mesh, const double* start, const double* end, vtkPoints* output);

}  // namespace xMeshLibrary
