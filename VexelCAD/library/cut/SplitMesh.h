#pragma once

#include <unordered_map>
#include <vector>

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

/// Divides a triangle so that the `inner` points, which lie on it, become corners too. All are ids into `coordinates`,
/// three floats each. Returns the new triangles, three ids each, which turn as the old one does. Points at the same
/// place give one corner. Empty without inner points, and for a triangle without area.
std::vector<long long> SplitFace(const long long* triangle, const float* coordinates,
                                 const std::vector<long long>& inner);

/// For each triangle the numbers of the points that lie on it; one on an edge belongs to both triangles there.
using TPointsOfFaces = std::unordered_map<long long, std::vector<int>>;

/// Makes points that lie on a mesh points of it. The result holds points and triangles only. Missing and empty inputs
/// leave it as it was.
void SplitMesh(xPolyData* mesh, xPolyData* result, const TPointsOfFaces& assigned, vtkPoints* points);

}  // namespace xMeshLibrary
