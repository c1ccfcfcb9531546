#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/holes/surface.h"

namespace ml::holes {

/// The triangles between the points of a rim that lies in one plane, as a cut leaves it, as positions on the rim. Empty
/// for any other, and when its outline crosses itself.
std::vector<std::array<int, 3>> fill_flat_rim(std::span<const vec3d> points);

/// How many triangles the surface inside this rim has when all of it lies in the rim's plane, up to its roughness: then
/// what closes the rim is the same sheet once more. 0 for any other.
int count_flat_sheet(const surface& s, std::span<const int> rim);

/// Whether straight walls end at this rim in one plane, as those of an open box do. Nothing there bends towards a dome.
bool ends_straight(const surface& s, std::span<const int> rim);

}  // namespace ml::holes
