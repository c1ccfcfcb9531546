#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/holes/fair.h"
#include "VexelCAD/library/holes/minimal_triangulation.h"
#include "VexelCAD/library/holes/surface.h"

namespace ml::holes {

struct filling_options {
    shape how = shape::curved;
    double edge = 0;     ///< the length of new edges; 0: as long as those at the rim nearby
    double density = 1;  ///< more than 1: smaller triangles
    bool refine = true;  ///< false: only triangles between the rim's points
    weigh weights = weigh::angle_first;
    double area_scale = 1;
};

/// Ids from the mesh's number of points on are new points.
struct filling {
    std::vector<vec3f> points;
    std::vector<std::array<int, 3>> triangles;
};

/// Closes one rim as find_rims returns it. Fails when cancelled, or when it is the border of a flat sheet.
Result<filling> fill_rim(const surface& s, std::span<const int> rim, const filling_options& options,
                         Job& job = Job::Silent());

/// A mesh with all its fillings, whose triangles follow its own; `owners` tells the rim of each of these.
struct merged {
    std::vector<vec3f> points;
    std::vector<triangle_ids> triangles;
    std::vector<int> owners;
    /// Triangles of the mesh at a rim through which a filling passes: spikes that no filling can get round. The mesh is
    /// better off without them.
    std::vector<int> spikes;
    bool crossing = false;  ///< a filling passes through something else, by more than it might graze it
};
merged merge(const surface& s, std::span<const filling> fillings);
/// Whether each edge of the fillings has two triangles.
bool is_sealed(const surface& s, const merged& all);

/// Closes all rims, each in its own way. A filling that passes through itself or through the surface gets the other
/// shape when that does better.
Result<merged> fill_rims(const surface& s, const topology::id_lists& rims, std::vector<filling_options> options,
                         Job& job = Job::Silent());

}  // namespace ml::holes
