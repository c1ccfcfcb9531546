#pragma once

#include "VexelCAD/library/ml/vec3.h"

class xPolyData;

namespace xMeshLibrary {
/// The edges that shape a mesh for a viewer in that direction: where the surface turns away, folds by more than the
/// angle (in degrees), or ends. Without those that the mesh itself hides. Replaces the content of `output` by segments.
void Silhouette(xPolyData* mesh, const ml::vec3f& towardsViewer, double featureAngle, xPolyData* output);
}  // namespace xMeshLibrary
