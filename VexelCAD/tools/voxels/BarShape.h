#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class xMeshLabel;

/// The middle line of a round bar, in the world.
struct BarLine {
    std::vector<ml::vec3f> points;
    bool closed = false;
};

/// Lifts a line that lies on a surface off it by `height`, and evens it out.
BarLine LiftLine(const BarLine& line, const xMeshLabel& surface, double height, int smoothing);

/// A closed mesh around the line, also where the line bends tightly or meets itself. Flat at the ends of an open one,
/// or round.
xPolyDataPtr MakeBar(const BarLine& line, double radius, bool roundedEnds);
