#pragma once

class xPolyData;

/// Closing holes; the input stays as it is unless it is the output, too.
namespace xMeshLibrary {
/// With a cone of triangles to the middle of each rim.
void FillHolesByCenterPointTriangulation(xPolyData* in, xPolyData* out);
}  // namespace xMeshLibrary

namespace xOpenMeshLibrary {
/// Only those whose rim has up to `maxEdges` edges.
void FillSmallHoles(xPolyData* in, xPolyData* out, int maxEdges);
}  // namespace xOpenMeshLibrary
