#pragma once

#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"

/// Who touches whom in a triangle mesh. Every table is the same on every run and number of threads. Triangles must
/// name points below the given number of points, as those of a checked mesh do.
namespace ml::topology {

/// A list of ids for each element, all in one array.
struct id_lists {
    buffer<int> ids;
    buffer<int> offsets;  ///< one more than there are elements; empty without elements

    int size() const { return offsets.empty() ? 0 : static_cast<int>(offsets.size()) - 1; }
    std::span<const int> operator[](int element) const {
        return {ids.data() + offsets[element], ids.data() + offsets[element + 1]};
    }
};

/// For each point the triangles that use it, in descending order; one that names the point twice is there twice.
struct point_poly_connectivity : id_lists {
    point_poly_connectivity() = default;
    point_poly_connectivity(std::span<const triangle_ids> triangles, int points);
};

/// For each point the points that share a triangle with it, each once.
struct point_point_connectivity : id_lists {
    point_point_connectivity() = default;
    point_point_connectivity(std::span<const triangle_ids> triangles, const point_poly_connectivity& around);
};

/// What lies across an edge: a triangle's id, or one of these.
inline constexpr int Boundary = -1;     ///< no other triangle
inline constexpr int NonManifold = -2;  ///< two or more others
inline constexpr int Conflict = -3;     ///< one other, which runs the edge in the same direction (half-edges only)

/// For each triangle the ones across its edges 0 (corner 0 to 1), 1 (1 to 2) and 2 (2 to 0).
using polygon_half_edges = buffer<std::array<int, 3>>;
polygon_half_edges compute_polygon_half_edges(std::span<const triangle_ids> triangles,
                                              const point_poly_connectivity& around);

/// One direction of an edge. The other one, its twin, is the half-edge with the number `h ^ 1`.
struct half_edge {
    int polygon;  ///< the triangle on this side, or Boundary, NonManifold, Conflict
    int point;    ///< where it starts
    int next;     ///< around the triangle or along the boundary; -1: none
    int prev;
    friend bool operator==(const half_edge&, const half_edge&) = default;
};

struct half_edges {
    half_edges() = default;
    half_edges(std::span<const triangle_ids> triangles, const point_poly_connectivity& around);

    /// Finds the handles anew, after the half-edges were edited.
    void rebuild_entity_handles(int polygons, int points);

    int target(int h) const { return edges[h ^ 1].point; }

    std::vector<half_edge> edges;
    std::vector<int> polygon_handles;  ///< the lowest half-edge of each triangle, or -1
    std::vector<int> point_handles;    ///< the lowest half-edge with a triangle that starts at each point, or -1
};

/// No triangle has a boundary edge. Orientation plays no part here or below.
bool is_closed(std::span<const triangle_ids> triangles, const point_poly_connectivity& around);
/// No edge is shared by three or more triangles.
bool is_manifold(std::span<const triangle_ids> triangles, const point_poly_connectivity& around);
/// The triangles with an edge that three or more share, ascending.
std::vector<int> non_manifold_triangles(std::span<const triangle_ids> triangles, const point_poly_connectivity& around);

/// Edges that only one triangle uses, in its direction, triangle by triangle.
std::vector<std::pair<int, int>> compute_boundary_edges(std::span<const triangle_ids> triangles,
                                                        const point_poly_connectivity& around);
/// The boundary as lists of point ids; a closed loop repeats its first point at its end. Loops that touch in a
/// point stay apart where they can.
id_lists compute_boundary_paths(std::span<const triangle_ids> triangles, const point_poly_connectivity& around);
id_lists compute_boundary_paths_from_edges(std::span<const std::pair<int, int>> edges);

}  // namespace ml::topology
