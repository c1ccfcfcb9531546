#pragma once

#include <span>

#include "VexelCAD/library/ml/topology.h"

namespace ml::holes {

/// A mesh as the hole filler reads it.
struct surface {
    std::span<const vec3f> points;
    std::span<const triangle_ids> triangles;
    const topology::point_poly_connectivity& around;
    /// Points where rims touch, when there are any. No filling joins two of them, since two fillings might.
    std::span<const char> touching = {};

    /// The triangles with both points.
    int triangles_at(int a, int b) const;
    /// The third corner of a triangle with the side a-b, or -1.
    int beyond(int a, int b) const;
};

/// The holes' rims as lists of points, each point once, running so that triangles that fill a hole go from each point
/// to the next. A rim that passes a point twice is taken apart there. Open and two-point ones are left out.
/// `loose`, when given, gets how many border edges that leaves.
topology::id_lists find_rims(const surface& s, int* loose = nullptr);

}  // namespace ml::holes
