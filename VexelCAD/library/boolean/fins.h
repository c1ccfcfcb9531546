#pragma once

#include <array>

class xPolyData;

namespace ml::csg {

/// Removes pairs of triangles that lie back to back: rounding makes them where surfaces nearly coincide, as when a
/// hole is cut again or filled. `offsets` are those of a boolean's result: only triangles that it made are looked at.
void drop_fins(xPolyData* mesh, const std::array<int, 5>& offsets);

}  // namespace ml::csg
