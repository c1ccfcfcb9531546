#pragma once

#include <functional>
#include <optional>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace bars {

/// From the bar to the gum where it comes nearest, in mm; below 0 within it.
float FindClearance(xPolyData* bar, xPolyData* gum);
/// How far a straight line goes on along a unit vector, `longest` at most, until it comes nearer than that to the scan:
/// a tooth stands there.
double FindFreeWay(xPolyData* scan, const ml::vec3d& from, const ml::vec3d& way, double longest, float distance);

/// The control points of a bar, each raised along `up`, a unit vector, until the bar is `distance` from the gum
/// everywhere. Those that are clear of it stay. `sweep` makes the bar for other places. Nothing when no short way leads
/// there.
std::optional<std::vector<ml::vec3d>> RaiseOver(
    xPolyData* gum, const ml::vec3f& up, float distance, std::vector<ml::vec3d> places,
    const std::function<xPolyDataPtr(const std::vector<ml::vec3d>&)>& sweep);

}  // namespace bars
