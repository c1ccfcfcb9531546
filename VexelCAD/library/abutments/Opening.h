#pragma once

#include <optional>
#include <span>

#include "VexelCAD/library/abutments/Seat.h"

namespace abutments {

/// The base of a screw by the rim that it shows in a scan. It stands upright on the rim, on the side of `out`. Nothing
/// when the rim isn't a flat circle.
std::optional<Seat> FindOpening(std::span<const ml::vec3f> rim, const ml::vec3f& out);

}  // namespace abutments
