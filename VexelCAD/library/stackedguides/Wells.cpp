/*
 * Turns half the outline of a capsule, a quarter arc, a straight wall and another quarter arc,
 * about the axis of the given frame.
 */
#include "VexelCAD/library/stackedguides/Wells.h"

#include <algorithm>
#include <numbers>

#include "VexelCAD/library/bars/Revolve.h"

namespace stacked {

xPolyDataPtr MakeWell(const ml::frame& place, double radius, double height) {
    // At least 1, so a short well gets longer than asked: height 3 with radius 1.5 leaves 0, and
    // comes out 4 long.
    const double straight = std::max(height - 2 * radius, 1.);
    bars::Outline outline{{0, -radius}};
    bars::AddArc(outline, {0, 0}, radius, -std::numbers::pi / 2, 0);
    outline.push_back({radius, straight});
    bars::AddArc(outline, {0, straight}, radius, 0, std::numbers::pi / 2);
    return bars::Revolve(outline, place);
}

}  // namespace stacked
