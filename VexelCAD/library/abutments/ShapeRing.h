#pragma once

#include "VexelCAD/library/abutments/Post.h"

namespace abutments {

/// Makes a ring around the z axis round or angular, as the parameters ask for it. Its points go to these angles.
void ShapeRing(std::vector<ml::vec3d>& ring, const std::vector<float>& angles, const TAbutmentParams& params);

}  // namespace abutments
