#pragma once

#include <optional>

class xPolyData;

namespace dentures {

/// How thick a plate on a jaw still is in the thinnest place of those where a cut made it thinner, in mm. 0: it has a
/// hole there. Nothing when it is as it was. `gap`: between plate and jaw.
std::optional<float> RemainingWall(xPolyData* before, xPolyData* cut, xPolyData* jaw, float gap);

}  // namespace dentures
