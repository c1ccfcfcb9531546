#pragma once

#include <span>

#include "VexelCAD/library/ml/topology.h"

namespace ml::geod {

/// What is read of a mesh to measure along its surface.
struct measured_surface {
    std::span<const vec3f> points;
    std::span<const triangle_ids> triangles;
    const topology::point_poly_connectivity& around;
    const topology::polygon_half_edges& across;
};

/// Distances along the surface from the nearest seed, by all threads at once: about 1 % too long, and a little
/// different each time. Writes one for each point, `cap` at most.
void virtual_source_distances(const measured_surface& mesh, std::span<const long long> seeds, float cap, float* out);

}  // namespace ml::geod
