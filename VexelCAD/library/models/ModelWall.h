#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"

class xBoundaryExtrude;

/// The wall from a scan's border down to the base's bottom. The border of a scan is rough: the wall leaves it at once
/// and goes on as a smooth one. `floor` is the depth along the axis at which the model will be cut off. The lowest ring
/// comes last among the points.
xPolyDataPtr DrawWall(const xBoundaryExtrude& base, double floor);
