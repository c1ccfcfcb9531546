#pragma once

#include "VexelCAD/document/drawing/xView.h"
#include "VexelCAD/library/ml/vec3.h"

class vtkTransform;

/// Places what lies in the plane z = 0 around a point, as the screen lies there.
void FaceViewer(vtkTransform* placed, const xView& view, const ml::vec3d& center);
