#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"
#include "foundation/Job.h"

namespace ml::csg {

/// Whether two triangles pass through each other. Those that only touch, as neighbours do, don't.
bool triangles_cross(std::span<const vec3f> points, const triangle_ids& a, const triangle_ids& b);
/// The same for triangles of two meshes, given by their corners.
bool triangles_cross(const std::array<vec3d, 3>& a, const std::array<vec3d, 3>& b);

/// Pairs of triangles that pass through each other, the first one among those from `first` on. A search tree over the
/// triangles before it can be passed in when it is at hand, or over some of them with their `ids`. Exact; incomplete
/// after a cancel.
std::vector<std::pair<int, int>> find_crossings(std::span<const vec3f> points, std::span<const triangle_ids> triangles,
                                                int first = 0, const rtree::triangles* others = nullptr,
                                                Job& job = Job::Silent(), std::span<const int> ids = {});

/// Only those between triangles that face ways more than a sixth of a turn apart: all that editing a sound surface can
/// bring about, as when a thin wall passes through its other side. Several times as fast.
std::vector<std::pair<int, int>> find_crossing_walls(std::span<const vec3f> points,
                                                     std::span<const triangle_ids> triangles, Job& job = Job::Silent());

}  // namespace ml::csg
