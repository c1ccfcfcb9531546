#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

namespace ml::holes {

/// The points of a patch with those around it: first its `rim`, then the ones inside up to `end`, which may move, then
/// corners of triangles outside. `triangles` are the patch's and all others at the rim.
struct neighbourhood {
    std::vector<vec3d> points;
    int rim, end;
    std::vector<std::array<int, 3>> triangles;
};

enum class shape {
    taut,    ///< a skin stretched over the rim
    curved,  ///< going on as the surface around bends
};

/// Places the points so that the patch gets that shape. When there are many, they have to lie nearly right already:
/// what a coarser patch gave. False, with nothing moved, when cancelled or without a solution.
bool fair(neighbourhood& n, shape how, Job& job = Job::Silent());

}  // namespace ml::holes
