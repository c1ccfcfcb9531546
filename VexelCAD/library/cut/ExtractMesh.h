#pragma once

#include <vector>

class vtkPoints;
class vtkSelectionNode;
class xPolyData;

/// Parts of a mesh, taken out by whole triangles. The output may be the input unless said otherwise.
namespace xMeshLibrary {

/// The triangles whose three points all have `label`; one label a point. Points at the same place are united, and
/// attributes stay behind. `kept` is given the mesh point that each point of the output is.
void ExtractMeshFromMask(xPolyData* mesh, xPolyData* output, const int* labels, int label,
                         std::vector<long long>& kept);
void ExtractMeshFromMask(xPolyData* mesh, xPolyData* output, const int* labels, int label);

/// The triangles whose region, one a triangle, is among `wanted`.
void ExtractMeshRegion(xPolyData* mesh, const long long* regions, const std::vector<int>& wanted, xPolyData* output,
                       bool withData);

/// Triangles whose own box meets or touches the bounds (xmin, xmax, ymin, ymax, zmin, zmax), and all others. The
/// outputs must differ.
void ExtractMeshInsideBounds(xPolyData* mesh, const double* bounds, xPolyData* inside, xPolyData* outside);
/// Sets the flags of the triangles inside, one a triangle, and counts them. Other flags stay.
void ExtractMeshInsideBounds(xPolyData* mesh, const double* bounds, bool* flags, int& count);

/// What the node selects, without attributes.
void ExtractSelection(xPolyData* mesh, xPolyData* output, vtkSelectionNode* node);

/// The triangles of `changed` with a point that is `tolerance` or more away from every triangle of `reference`. For
/// each point of `changed`, `closest` gets the nearest reference triangle nearer than that, or -1, and `covered` a 1
/// when a triangle around it has three such points.
void ExtractMeshDifference(xPolyData* reference, xPolyData* changed, xPolyData* output, std::vector<int>& covered,
                           std::vector<int>& closest, float tolerance);

/// Takes out the triangles around the mesh points nearest to `points`. They go to `removed`, which may be null.
void RemoveToPointConnectedFaces(xPolyData* mesh, vtkPoints* points, xPolyData* removed);

}  // namespace xMeshLibrary
