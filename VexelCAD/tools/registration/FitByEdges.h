#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class vtkMatrix4x4;
class xMeshLabel;

/// Corrects where a photograph lies by what it shows between the lips. `move` brings it near its place on the surface;
/// it changes only when the edges of teeth then fit better. `lips`: a closed line in the picture's own frame.
void FitByEdges(const xMeshLabel& picture, const std::vector<ml::vec3f>& lips, const xMeshLabel& surface,
                vtkMatrix4x4* move);
