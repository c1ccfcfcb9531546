#pragma once

#include <limits>

#include "VexelCAD/library/remesh/edit_mesh.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ml::csg {

struct quadric_decimate_params {
    /// How many triangles or points to reach; whichever limit comes first ends it.
    long triangles = 0, points = 0;
    double normal_limit = 0.3;    ///< the least cosine between a triangle's direction before and after a step
    double angle_limit = 0.9999;  ///< the largest cosine of an angle that a step may leave
    double max_edge_length = std::numeric_limits<double>::infinity();
    double max_aspect_ratio = std::numeric_limits<double>::infinity();  ///< longest edge to the height on it
};

/// Merges neighbouring points, cheapest first, until a limit is reached. Returns whether it was, and false when no
/// legal step was left. Fails only when cancelled; the mesh is then half done.
Result<bool> quadric_decimate(edit_mesh& mesh, const quadric_decimate_params& params, Job& job = Job::Silent());

}  // namespace ml::csg
