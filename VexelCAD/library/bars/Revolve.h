#pragma once

#include "VexelCAD/library/bars/BarPiece.h"
#include "VexelCAD/library/ml/frame.h"

namespace bars {

/// The closed body that an outline of radii and heights leaves when it turns around the upright axis of `place`. The
/// outline is closed, and may touch the axis but not cross it.
xPolyDataPtr Revolve(const Outline& outline, const ml::frame& place);

/// A part of a circle between two angles, without its first point.
void AddArc(Outline& outline, const ml::plane::point& middle, double radius, double from, double to);

}  // namespace bars
