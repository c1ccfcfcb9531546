#pragma once

#include <QByteArray>
#include <QList>
#include <array>
#include <vector>

#include "foundation/Result.h"

namespace stllib {

using StlPoint = std::array<float, 3>;
using StlTriangle = std::array<StlPoint, 3>;

/// Reads binary and text STL. Fails on a file that is cut off, empty or holds numbers that aren't finite.
::Result<std::vector<StlTriangle>> readStl(const QByteArray& bytes);
/// Binary; normals are left to the reader.
QByteArray writeStl(const std::vector<StlTriangle>& triangles);

/// x min, x max, y min, y max, z min, z max; empty without triangles.
QList<float> stlBoundingBox(const std::vector<StlTriangle>& triangles);

}  // namespace stllib
