#pragma once

#include "VexelCAD/library/abutments/Seat.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace abutments {

/// What has to be free in a body that covers several bases at once, and so comes down onto this one along `up`, out of
/// the gum, in place of its axis: a closed body without undercuts that way.
xPolyDataPtr MakeBaseWay(xPolyData* base, const Seat& seat, const ml::vec3f& up);
/// The solid sleeve that leaves a wall around it, from the base's shoulder up.
xPolyDataPtr MakeBaseSleeve(xPolyData* base, const Seat& seat, const ml::vec3f& up, float wall);

/// The thinnest wall beside a base that stands in the body at the seat and is that high: the body breaks there first.
/// 0: it is open at the side.
float FindNeck(xPolyData* body, const Seat& seat, float high);

}  // namespace abutments
