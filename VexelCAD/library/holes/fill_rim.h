#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/holes/minimal_triangulation.h"
#include "VexelCAD/library/holes/surface.h"

namespace ml::holes {

enum class shape {
    taut,    ///< as tight as the rim allows
    curved,  ///< going on as the surface around bends
};

struct filling_options {
    shape how = shape::curved;
    double edge = 0;     ///< the length of new edges; 0: as long as those at the rim nearby
    double density = 1;  ///< more than 1: smaller triangles
    bool refine = true;  ///< false: only triangles between the rim's points
    weigh weights = weigh::angle_and_area;
    double area_scale = 1;
};

/// Ids from the mesh's number of points on are new points.
struct filling {
    std::vector<vec3f> points;
    std::vector<std::array<int, 3>> triangles;
};

/// Closes one rim as find_rims returns it.
Result<filling> fill_rim(const surface& s, std::span<const int> rim, const filling_options& options,
                         Job& job = Job::Silent());

}  // namespace ml::holes
