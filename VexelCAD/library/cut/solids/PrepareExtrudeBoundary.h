#pragma once

class xPolyData;

namespace xMeshLibrary {

struct TPrepareExtrudeBoundaryParams {
    float BoundaryOffset = 2.5f;  ///< how far the border is drawn back along the surface
};

/// What was done on the way.
struct TPrepareExtrudeBoundaryResult {
    int NumberOfTunnels = 0;       ///< through the mesh
    int NumberOfRemovedFaces = 0;  ///< triangles taken away to cut short tunnels open
    bool TunnelDetectionDone = false;
    bool BoundaryClipped = false;  ///< the new border was found
    bool MeshCut = false;          ///< and the mesh cut along it
};

/// Trims an open mesh so that its border can be extruded: short tunnels are cut open, and the border is drawn back to a
/// smooth curve. False, with the output as it was, when the mesh has no border or nothing remains. `result` may be
/// null.
bool PrepareExtrudeBoundary(xPolyData* mesh, xPolyData* output, const TPrepareExtrudeBoundaryParams& params,
                            TPrepareExtrudeBoundaryResult* result);
bool PrepareExtrudeBoundary(xPolyData* mesh, xPolyData* output);

/// Only that curve. It is emptied when there is none.
bool PrepareExtrudeBoundaryCurve(xPolyData* mesh, xPolyData* curve, const TPrepareExtrudeBoundaryParams& params,
                                 TPrepareExtrudeBoundaryResult* result);

}  // namespace xMeshLibrary
