#pragma once

#include "VexelCAD/library/remesh/shape_limits.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ml::csg {

struct quadric_decimate_params {
    /// How many triangles or points to reach; whichever limit comes first ends it.
    long triangles = 0, points = 0;
    /// Points that are left keep their place, and others may merge into locked ones.
    bool in_place = false;
    shape_limits shape{};
};

/// Merges neighbouring points, cheapest first, until a limit is reached. Returns whether it was, and false when no
/// legal step was left. Fails only when cancelled; the mesh is then half done.
Result<bool> quadric_decimate(edit_mesh& mesh, const quadric_decimate_params& params, Job& job = Job::Silent());

}  // namespace ml::csg
