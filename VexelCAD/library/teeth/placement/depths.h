#pragma once

#include <optional>
#include <span>

#include "VexelCAD/library/teeth/placement/seats.h"

namespace teeth {

/// From cheek to tongue, in the middle of a tooth along the row and a little below its top, where no gum is.
struct ToothDepth {
    double low, high;
    double Size() const { return high - low; }
    double Middle() const { return (low + high) / 2; }
};
/// `points`: in a frame with z out of the gum and x to the tongue; `y`: the tooth's middle; `height`: of 1 mm in it.
/// Empty where too little of it is seen.
std::optional<ToothDepth> DepthOf(std::span<const ml::vec3d> points, double y, double height = 1);

/// How deep a prepared back tooth was, as a share of the library's: by its margin, and by the teeth beside it, where
/// these are seen. `around`: the scan without prepared teeth, in the seat's frame; `before` and `after`: what stands
/// there along y.
std::optional<double> FindBulk(const Seat& seat, std::span<const ml::vec3d> around, int before, int after);

}  // namespace teeth
