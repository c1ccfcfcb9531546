#pragma once

#include "VexelCAD/library/remesh/quadric_decimate.h"

namespace ml::csg {

/// As quadric_decimate, but no triangles come to pass through each other, as they could where walls lie closer than
/// edges get long: there the surface stays as fine as it must. Nothing removed is left in the mesh.
Result<bool> thin_out(edit_mesh& mesh, const quadric_decimate_params& params, Job& job = Job::Silent());

}  // namespace ml::csg
