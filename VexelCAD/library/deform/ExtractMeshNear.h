#pragma once

#include <vector>

class xPolyData;

/// Parts of a mesh near given places, as whole triangles.
namespace xMeshLibrary {

/// The triangles whose corners are all nearer to the seeds than `limit`, along the surface. `ids` gets the mesh point
/// of each output point; some may belong to no triangle.
void ExtractMeshInGeodesicDistance(xPolyData* mesh, xPolyData* output, const std::vector<int>& seeds,
                                   std::vector<int>& ids, float limit);
void ExtractMeshInGeodesicDistance(xPolyData* mesh, xPolyData* output, const std::vector<int>& seeds, float limit);

/// Divides a mesh: `patch`, whose points lie near it, becomes the triangles at the nearest mesh points and up to
/// `rings` (0 to 2) edges around them; the mesh keeps the rest.
void ExtractMeshPatchVicinity(xPolyData* mesh, xPolyData* patch, int rings);

}  // namespace xMeshLibrary
