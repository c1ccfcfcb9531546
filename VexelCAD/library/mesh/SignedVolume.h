#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"

/// Of a closed mesh, below 0 when it is turned inside out, as the surface of a hollow is. ComputeVolume doesn't tell.
double SignedVolume(xPolyData& mesh);
/// Turns a closed body that is inside out.
void FaceOutwards(xPolyData& body);
