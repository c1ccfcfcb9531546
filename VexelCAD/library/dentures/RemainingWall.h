#pragma once

#include <optional>

#include "VexelCAD/library/ml/vec3.h"

class xPolyData;

namespace dentures {

struct Wall {
    float thickness = 0;  ///< in mm. 0: there is a hole
    ml::vec3f place;
};
/// The thinnest place of a plate on a jaw among those where a cut made it thinner. Nothing when it is as it was. `gap`:
/// between plate and jaw.
std::optional<Wall> RemainingWall(xPolyData* before, xPolyData* cut, xPolyData* jaw, float gap);

}  // namespace dentures
