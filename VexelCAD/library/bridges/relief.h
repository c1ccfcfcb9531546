#pragma once

#include <span>

#include "VexelCAD/library/mesh/xPolyData.h"

namespace bridges {

/// How to cut at a surface.
struct Ground {
    ml::vec3f up;                            ///< what lies behind the surface, seen from there, is behind it as a whole
    float distance = 0;                      ///< by which the ground is higher; below 0 it is lower
    float step = 0.15f;                      ///< of its grid
    std::span<const ml::vec3f> spared = {};  ///< within this closed curve, seen from above, there is no ground
};

/// The surface below a body, and all behind it, as a closed body to be taken away.
xPolyDataPtr MakeGround(xPolyData* body, xPolyData* surface, const Ground& how);

}  // namespace bridges
