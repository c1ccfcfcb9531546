#pragma once

#include <vector>

class xPolyData;

namespace xMeshLibrary {

/// Numbers the pieces of a surface and writes to each triangle which one it is of; returns how many there are. Surfaces
/// that only touch along a line are pieces of their own, as long as each is closed there without the others.
int LabelPieces(xPolyData* mesh, std::vector<int>& labels);

}  // namespace xMeshLibrary
