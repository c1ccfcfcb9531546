#pragma once

#include <QByteArray>
#include <QList>
#include <vector>

#include "VexelCAD/io/stl/StlTriangles.h"

namespace stllib {

using ::StlPoint;
using ::StlTriangle;

/// Reads binary and text STL. Fails on a file that is cut off, empty or holds numbers that aren't finite.
::Result<std::vector<StlTriangle>> readStl(const QByteArray& bytes);
/// Binary.
QByteArray writeStl(const std::vector<StlTriangle>& triangles);

/// x min, x max, y min, y max, z min, z max; empty without triangles.
QList<float> stlBoundingBox(const std::vector<StlTriangle>& triangles);

}  // namespace stllib
