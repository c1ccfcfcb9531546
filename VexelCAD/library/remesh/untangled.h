#pragma once

#include <functional>
#include <span>
#include <vector>

#include "VexelCAD/library/remesh/edit_mesh.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ml::csg {

/// A corner of a triangle that passes through another one.
struct tangle {
    vec3f place;
    float size;  ///< of the triangle there
};
std::vector<tangle> find_tangles(std::span<const vec3f> points, std::span<const triangle_ids> triangles, Job& job);
std::vector<tangle> find_tangles(const edit_mesh& mesh, Job& job);
/// Those of `found` that don't lie where the surface was tangled already.
std::vector<tangle> new_tangles(std::vector<tangle> found, const std::vector<tangle>& given);

/// Makes an edited mesh whose triangles don't pass through each other, as they can where walls lie closer than edges
/// are long. edit(held) makes one from the original, in which these points have to stay; it is called again, with
/// those near each crossing, until none is left or some won't go. What crosses itself in the original does so in the
/// end.
Result<edit_mesh> make_untangled(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                 const std::function<Result<edit_mesh>(std::span<const int> held)>& edit, Job& job);

}  // namespace ml::csg
