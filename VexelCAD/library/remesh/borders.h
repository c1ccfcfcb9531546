#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/triangle.h"

/// What keeps a body from being closed though it has no hole. No point moves; some may be left unused. Empty when there
/// is nothing to do.
namespace ml {

/// Joins borders that lie on each other without sharing their points, as the faces in many CAD exports do: of points at
/// one place one stays, and triangles are divided where the other side has a point on their edge.
std::vector<triangle_ids> sew_cracks(std::span<const vec3f> points, std::span<const triangle_ids> triangles);

/// Takes out triangles that are there twice, and the few that stick out from a surface which goes on without them.
std::vector<triangle_ids> drop_fins(std::span<const vec3f> points, std::span<const triangle_ids> triangles);

}  // namespace ml
