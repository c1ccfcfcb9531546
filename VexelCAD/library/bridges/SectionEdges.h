#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"

namespace bridges {

/// Where the plane cuts the surface of a closed body: pieces of its outlines, which all turn alike, as ways from the
/// point.
std::vector<std::array<ml::vec3d, 2>> SectionEdges(xPolyData* body, const ml::vec3d& point, const ml::vec3d& normal);

}  // namespace bridges
