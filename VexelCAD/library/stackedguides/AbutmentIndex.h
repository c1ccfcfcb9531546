#pragma once

#include <optional>

#include "VexelCAD/library/stackedguides/GuideLevels.h"

/// Of a notch in the carrier guide, in mm: a box as long as x and as wide as y, or half an oval, which is turned.
struct TVadoraPluginAbutmentIndexParams {
    float Length = 3, Width = 3, Height = 3;
    bool Oval = false;
    bool operator==(const TVadoraPluginAbutmentIndexParams&) const = default;
};

namespace stacked {

/// Centred on the place.
xPolyDataPtr MakeIndex(const TVadoraPluginAbutmentIndexParams& sizes, const ml::frame& place);
/// Where one of these sizes stands after it was moved and turned.
ml::frame PlaceOf(const xPolyData& index, const TVadoraPluginAbutmentIndexParams& sizes);

/// Beside the way of a tilted abutment through the carrier guide, by which the user sees how it has to be turned. None
/// for a straight one. Both ways lead out of the jaw.
std::optional<ml::frame> ProposeIndex(const ml::vec3d& platform, const ml::vec3d& abutment, const ml::vec3d& implant,
                                      const TVadoraPluginAbutmentIndexParams& sizes, const GuideLevels& levels);

}  // namespace stacked
