#pragma once

#include "VexelCAD/library/abutments/MakeAbutment.h"

namespace bars {

/// The wall around an abutment's screw as far up as the bar reaches, which the screw would cut through otherwise: solid
/// bodies that overlap. None where the screw doesn't come through the bar.
std::vector<xPolyDataPtr> MakePillar(const abutments::Plan& plan, xPolyData* bar);

}  // namespace bars
