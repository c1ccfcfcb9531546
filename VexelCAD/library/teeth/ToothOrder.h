#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/teeth/ArchShape.h"

class xPolyData;

/// Teeth of one jaw that lie along its arch in another order than their numbers. `up` leads out of the gum, roughly;
/// the patient may lie in any way. Empty also where the scan doesn't tell, as a straight part of an arch.
std::vector<int> FindExchangedTeeth(xPolyData* jaw, std::vector<teeth::ToothPlace> teeth, const ml::vec3d& up);

namespace teeth {

/// How the teeth that are left bite.
struct Bite {
    ml::vec3d direction;          ///< out of the gum, across the plane in which they do
    std::vector<ml::vec3d> tops;  ///< one for each few mm of them; empty where the scan doesn't tell
};
/// `up`: the direction roughly, which it stays where the scan doesn't tell.
Bite FindBite(xPolyData* jaw, const ml::vec3d& up);
ml::vec3d FindBiteDirection(xPolyData* jaw, const ml::vec3d& up);

}  // namespace teeth
