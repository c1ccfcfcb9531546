#pragma once

#include <vector>

class xPolyData;

/// The protected part of a mesh: one byte a point, protected when it isn't 0. `invert` gives the other part instead,
/// `rest`, which may be null, always the one that the output doesn't get. With `borderUnprotected` points on the
/// border of the mesh count as unprotected. A mask of another length protects nothing. Attributes stay behind. The
/// output may be the mesh.
namespace xMeshLibrary {

/// Cuts half way between protected and other points.
void ExtractProtectedMesh(xPolyData* mesh, xPolyData* output, const std::vector<unsigned char>& protection, bool invert,
                          bool borderUnprotected, xPolyData* rest);
/// Keeps triangles whole: those with three protected points, or with `anyPoint` one.
void ExtractProtectedMeshByFaces(xPolyData* mesh, xPolyData* output, const std::vector<unsigned char>& protection,
                                 bool invert, bool borderUnprotected, xPolyData* rest, bool anyPoint);

}  // namespace xMeshLibrary
