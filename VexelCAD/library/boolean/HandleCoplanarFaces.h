#pragma once

#include <array>
#include <memory>
#include <optional>

class xPolyData;

namespace xMeshLibrary {

/// Moves each point of `mesh` that lies within |distance| of the reference's surface by `distance` along its smoothed
/// normal. `before`, when it holds an array with a place for each point, gets the old places of those that moved.
/// Booleans don't need this: they take coinciding faces as they are.
void HandleCoplanarFaces(xPolyData* reference, xPolyData* mesh,
                         const std::unique_ptr<std::optional<std::array<float, 3>>[]>& before, float distance);

}  // namespace xMeshLibrary
