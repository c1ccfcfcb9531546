#pragma once

#include "VexelCAD/library/ml/vec3.h"

class vtkPolyData;

namespace shapes {

/// What an arrow has at its ends. Balls and discs are for the start, truncated cones for the end.
enum class TStartEndShape : int { Cone = 0, TruncatedCone = 1, Sphere = 2, Disc = 3, Nothing = 4 };

struct ArrowLook {
    TStartEndShape start = TStartEndShape::Sphere, end = TStartEndShape::Cone;
    double unit = 0.1;       ///< the radius of the shaft, in mm; all else grows with it
    double tipLength = 10;   ///< in units
    bool selection = false;  ///< with a ball beyond the tip, by which it is chosen
};

/// An arrow for ToolActors.
void SetArrow(vtkPolyData* shape, const ml::vec3d& from, const ml::vec3d& to, const ArrowLook& look = {});

}  // namespace shapes
