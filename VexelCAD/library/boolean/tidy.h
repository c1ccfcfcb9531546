#pragma once

#include <array>

class xPolyData;

namespace ml::csg {

/// Rids a boolean's result of what is too small to be made, near the triangles that the boolean made: merges points
/// that nearly coincide, turns triangles without height, and drops closed pieces without thickness. What was closed
/// stays closed. `offsets` are those of the result, and are kept up to date.
void tidy(xPolyData* mesh, std::array<int, 5>& offsets);

}  // namespace ml::csg
