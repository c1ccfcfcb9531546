#pragma once

class vtkIdTypeArray;
class vtkPoints;
class xPolyData;

/// Builds and rewrites the triangles of a mesh by their point ids.
namespace xMeshLibrary {

/// Makes a mesh of points, which it shares, and triangles as records 3, a, b, c. Its lines stay. Without triangles, or
/// when one names a missing point, the mesh stays as it was.
void SetMeshPolysPoints(vtkPoints* points, vtkIdTypeArray* triangles, xPolyData* mesh);
/// Adds a number to all point ids, for points that are to be placed behind others. The mesh isn't marked modified.
void ShiftPointIds(xPolyData* mesh, long long shift);

/// Turns a polygon round. Its first id stays first.
void ReverseIdsSameBeginning(long long* ids, long long count);
void ReverseIds(long long* ids, long long count);

/// Makes the triangles a closed band between two rings of `count` points each, one after the other in the mesh.
void StripPolys(xPolyData* mesh, long long count);

}  // namespace xMeshLibrary
