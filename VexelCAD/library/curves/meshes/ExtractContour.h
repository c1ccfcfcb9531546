#pragma once

#include <variant>

class xPolyData;

namespace xMeshLibrary {

/// The section of a surface with a plane, as curves; empty when the plane misses it. The normal needs no unit length.
void ExtractContour(xPolyData* mesh, xPolyData* output, const std::variant<const double*, const float*>& origin,
                    const std::variant<const double*, const float*>& normal);

}  // namespace xMeshLibrary
