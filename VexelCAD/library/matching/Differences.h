#pragma once

#include <span>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::matching {

/// How far a place on one surface lies above the other one, which faces `Normal` there.
struct Difference {
    vec3f Place, Normal;
    float Way;
};

/// Whether two surfaces that lie near each other everywhere are one that was recorded or smoothed in different ways:
/// then they differ like noise. Those of other teeth differ so that each part would fit by itself if it were moved.
/// False as well when there is too little to tell.
bool AreOfOneThing(std::span<const Difference> differences);

}  // namespace ml::matching
