#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/teeth/ArchShape.h"

class xPolyData;

/// Teeth of one jaw that lie along its arch in another order than their numbers. `up` leads out of the gum, roughly;
/// the patient may lie in any way. Empty also where the scan doesn't tell, as a straight part of an arch.
std::vector<int> FindExchangedTeeth(xPolyData* jaw, std::vector<teeth::ToothPlace> teeth, const ml::vec3d& up);

namespace teeth {

/// Out of the gum, across the plane in which the jaw's teeth bite. `up`: the same roughly, which it stays where the
/// scan doesn't tell.
ml::vec3d FindBiteDirection(xPolyData* jaw, const ml::vec3d& up);

}  // namespace teeth
