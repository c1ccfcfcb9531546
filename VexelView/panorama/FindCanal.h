#pragma once

#include <optional>

#include "VexelView/panorama/TCurveSource.h"

class TRawData;

/// A panorama shows where a canal runs along the jaw and how high, but not how deep. This looks for it behind `seen`,
/// across the jaw: a soft core with a wall of bone all around it. `frame` is the curve's there. Nothing when no place,
/// or more than one, looks like a canal.
std::optional<VolumePoint> FindCanal(const TRawData& volume, const VolumePoint& seen, const CurveFrame& frame);
