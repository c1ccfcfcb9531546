#pragma once

#include <array>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"

/// Bars that close the opening below a hollow model, but let resin out. Lengths in mm, the angle in degrees.
struct BottomGrid {
    float SquareSize = 4, Rotation = 45;     ///< the side of each opening
    float Thickness = 0.45f, Height = 0.8f;  ///< of each bar
    bool operator==(const BottomGrid&) const = default;
};

/// The bars of either direction, under the whole body. They stand on the floor, which lies so high along the unit
/// vector `up`, and go on below it.
std::array<xPolyDataPtr, 2> BottomGridPattern(xPolyData* body, const ml::vec3d& up, double floor,
                                              const BottomGrid& grid);
