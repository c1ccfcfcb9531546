#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"

/// A mesh from plain points and triangles, which are copied.
xPolyDataPtr MakeMesh(std::span<const ml::vec3f> points, std::span<const ml::triangle_ids> triangles);
