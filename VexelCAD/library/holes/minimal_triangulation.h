#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ml::holes {

/// What makes one triangulation of a rim better than another.
enum class weigh {
    angle_first,     ///< the smaller sharpest bend; the area only where these are equal
    angle_and_area,  ///< the smaller sum of degrees and area; slivers and folds count extra
};

struct rim_view {
    std::span<const vec3d> points;  ///< each point once
    std::span<const vec3d> beyond;  ///< the far corner of the triangle outside each side, point to next point
    /// Whether two points that aren't neighbours on the rim may get an edge.
    std::function<bool(int, int)> joinable = [](int, int) { return true; };
    weigh how = weigh::angle_and_area;
    double area_scale = 1;
};

/// The best triangles between the rim's points, as positions on the rim. Long rims are divided, which takes far less
/// time and costs little. Fails when some edge would need more than two triangles, whatever is chosen.
Result<std::vector<std::array<int, 3>>> minimal_triangulation(const rim_view& rim, Job& job = Job::Silent());

}  // namespace ml::holes
