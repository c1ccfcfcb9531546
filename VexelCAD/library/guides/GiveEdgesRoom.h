#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"

/// A closed surface that was made by a coarse grid comes too near to sharp edges of the body within it, or these stick
/// out. Moves it until it is `distance` away. `up`, a unit vector, leads away from its flat bottom, which stays. With
/// `isLifted` it also keeps off the edges while it is lifted along that way.
void GiveEdgesRoom(xPolyData* surface, xPolyData* body, float distance, const ml::vec3d& up, bool isLifted,
                   Job& job = Job::Silent());
