#pragma once

#include <array>
#include <optional>

#include "VexelView/core/Coordinates.h"

class TRawData;
class xVolumeVTK;

/// The first place along a line of sight where something is seen of the volume, or its brightest place while that is
/// what the look shows. Only within the box. All in volume units; the direction has length 1.
std::optional<VolumePoint> PickVolume(const xVolumeVTK& look, const TRawData& volume,
                                      const std::array<VolumePoint, 2>& box, const VolumePoint& start,
                                      const VolumeVector& direction);
