#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/cut/mix_rows.h"
#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

class xPolyData;

namespace ml::rtree {
class triangles;
}

namespace ml::csg {

/// A place on the surface of a mesh: one of its points, a place on an edge, or one inside a triangle. The same place is
/// always written the same way: an edge runs from its lower point to its higher one, a triangle as the mesh has it.
struct surface_point {
    mixed_point at;
    int polygon;  ///< a triangle that has it

    bool on_point() const { return at.a == at.b; }
    bool on_edge() const { return at.a != at.b && at.a == at.c; }
    bool inside() const { return at.a != at.c; }
};

bool same_place(const surface_point& p, const surface_point& q);

/// What the way between two curve points keeps as small as it can.
enum class path_cost {
    plane_distance = 1,  ///< how far it leaves the plane through both points
    length = 2,
};

/// What is read of a mesh to lay curves on it. The tables must outlive it.
struct curve_ground {
    std::span<const vec3f> points;
    std::span<const triangle_ids> triangles;
    const topology::point_poly_connectivity* around;
    const rtree::triangles* tree;

    surface_point closest(const vec3f& query) const;
    vec3d position(const surface_point& p) const;
    /// The triangles that a place belongs to: one inside, two on most edges, several at a point.
    void polygons(const surface_point& p, std::vector<int>& out) const;
};

/// A curve as it runs over a mesh: from place to place, two in a row always in one triangle.
struct surface_curve {
    std::vector<surface_point> points;  ///< a closed curve doesn't repeat its first
    bool closed = false;
    int gaps = 0;        ///< pieces that no way on the mesh leads along; they are straight jumps
    float distance = 0;  ///< of the curve point that lies farthest from the mesh
};

/// Lays a polyline on a mesh. It is closed when its last point repeats its first. After a cancel it is incomplete.
surface_curve lay_curve(const curve_ground& ground, std::span<const vec3f> curve, path_cost cost,
                        const Job& job = Job::Silent());

}  // namespace ml::csg
