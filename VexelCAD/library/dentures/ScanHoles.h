#pragma once

#include "VexelCAD/library/dentures/DentureBase.h"

namespace dentures {

/// The borders of the holes in a jaw's scan. Where the scan ends isn't one, nor is what is narrower than that, in mm.
std::vector<Curve> FindHoles(xPolyData* scan, double narrowest = 2);
/// The diameter of a round one, or twice the width of a slit.
double WidthOf(const Curve& hole);

/// Those that a closed border on the jaw runs around or across, as they are seen against `up`.
std::vector<Curve> HolesWithin(const std::vector<Curve>& holes, const Curve& border, const ml::vec3d& up);

}  // namespace dentures
