#pragma once

class xPolyData;

/// Chooses connected pieces of a mesh by their borders. Attributes stay behind. Outputs may be the mesh.
namespace xMeshLibrary {

/// Tells the pieces whose border runs, on average nearer than `tolerance`, along a boundary: the border of a mesh, or
/// given curves. Any of a piece's borders will do, or with `longestOnly` just its longest. Either output may be null.
/// Without pieces or boundary they stay as they were.
void ExtractToBoundaryConnectedMesh(xPolyData* boundary, xPolyData* mesh, xPolyData* connected, xPolyData* rest,
                                    bool longestOnly, float tolerance);

/// The pieces whose longest border turns about the axis, in either direction, within an angle in radians. A mesh of one
/// piece is taken whole, and so is one in which no piece passes.
void FilterMeshesRegardingBoundaryAxis(xPolyData* mesh, xPolyData* output, const float* axis, float maximumAngle);

}  // namespace xMeshLibrary
