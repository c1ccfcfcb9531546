#pragma once

#include <array>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/frame.h"

namespace bars {

/// Three points of a part's body, and where they lie in the part's own frame. They go with the body, so they tell where
/// the part stands wherever the user has moved it.
struct Foothold {
    std::array<int, 3> points{};
    std::array<ml::vec3f, 3> places{};
    bool operator==(const Foothold&) const = default;
};

/// `place`: where its own frame lies while the body is as it is now.
Foothold TakeFoothold(xPolyData* body, const ml::frame& place);
/// Nothing when the body was stretched, or has become another one.
std::optional<ml::frame> FindPlace(xPolyData* body, const Foothold& foothold);

}  // namespace bars
