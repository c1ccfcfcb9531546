#pragma once

#include <span>

#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// Makes `out` hold exactly these points.
inline void write_points(std::span<const vec3f> all, vtkPoints* out) {
    xMeshLibrary::CopyPoints(all.empty() ? nullptr : all[0].data(), 3 * all.size(), out);
}

}  // namespace ml
