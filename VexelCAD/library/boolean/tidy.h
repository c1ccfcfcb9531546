#pragma once

#include <array>

class xPolyData;

namespace ml::csg {

/// Rids a boolean's result of what is too small to be made, among the triangles that the boolean made: merges points
/// that nearly coincide, turns triangles without height, drops closed pieces without thickness, and pairs of triangles
/// back to back. What was closed stays closed. `offsets` are those of the result's triangles; points from `firstNew` on
/// are new. Points may be left unused.
void tidy(xPolyData* mesh, const std::array<int, 5>& offsets, int firstNew);

}  // namespace ml::csg
