#pragma once

#include <vector>

class vtkDataArray;
class vtkIdTypeArray;
class vtkPolyData;

namespace xMeshLibrary {

/// A deep copy of the points and the triangles, or the `lines` instead; with `withData` of all attributes. Whatever
/// else the target held is gone. Any poly data will do: other polygons become triangles.
void CopyMesh(vtkPolyData* source, vtkPolyData* target, bool lines, bool withData);
void CopyLines(vtkPolyData* source, vtkPolyData* target);

/// Does nothing when the arrays differ in type.
void CopyArray(vtkDataArray* source, vtkDataArray* target);
/// Copies the point data of that name; false when the source has none.
bool CopyArray(vtkPolyData* source, vtkPolyData* target, const char* name);

/// The triangles of all meshes as records 3, a, b, c, with the ids that each mesh uses itself.
void AppendPolys(const std::vector<vtkPolyData*>& meshes, vtkIdTypeArray* out);

}  // namespace xMeshLibrary
