#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace dentures {

/// A tooth that the user has moved: the same triangles, before and after.
struct MovedTooth {
    xPolyData *before = nullptr, *after = nullptr;
};
/// Gum around teeth goes along with them, the less the farther away it is, up to `reach` mm, and keeps whatever shape
/// it was given. Its side on the jaw stays.
void FollowTeeth(xPolyData& gum, xPolyData* jaw, std::span<const MovedTooth> teeth, float reach);

}  // namespace dentures
