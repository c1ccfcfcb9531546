#pragma once

#include "VexelCAD/library/ml/vec3.h"

namespace ml::voxel {

/// A point moved by a matrix of 16 values, row by row; the last row has no effect.
inline vec3d moved(const double* m, const vec3d& p) {
    return {m[0] * p.x + m[1] * p.y + m[2] * p.z + m[3], m[4] * p.x + m[5] * p.y + m[6] * p.z + m[7],
            m[8] * p.x + m[9] * p.y + m[10] * p.z + m[11]};
}

}  // namespace ml::voxel
