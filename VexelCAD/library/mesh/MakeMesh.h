#pragma once

#include <array>
#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"

/// A mesh from plain points and triangles, which are copied.
xPolyDataPtr MakeMesh(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles);

/// The closed body between two quadrangles, which turn alike: the first four corners, and those across from them.
xPolyDataPtr MakeBlock(const std::array<ml::vec3f, 8>& corners);
