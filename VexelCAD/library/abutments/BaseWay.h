#pragma once

#include <span>

#include "VexelCAD/library/abutments/Seat.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace abutments {

/// The solid sleeve that leaves a wall around a base which is glued in from below, from its shoulder up.
xPolyDataPtr MakeBaseSleeve(xPolyData* base, const Seat& seat, float wall);

/// The thinnest wall beside a base that stands in the body at the seat and is that high: the body breaks there first.
/// 0: it is open at the side.
float FindNeck(xPolyData* body, const Seat& seat, float high);

/// How far the body stays away at most from the edge of the shoulder that it should stand on.
float FindOpenShoulder(xPolyData* body, std::span<const ml::vec3f> edge);

}  // namespace abutments
