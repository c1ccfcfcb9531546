#pragma once

#include <array>
#include <span>
#include <vector>

#include "VexelCAD/library/boolean/wide.h"
#include "VexelCAD/library/ml/triangle.h"

namespace ml::csg::exact {

/// The coordinates of a mesh, of either precision.
struct coordinates {
    std::span<const vec3f> single;
    std::span<const vec3d> twice;
    int size() const { return static_cast<int>(single.empty() ? twice.size() : single.size()); }
    vec3d operator[](std::size_t i) const { return single.empty() ? twice[i] : vec3d(single[i]); }
};

struct surface {
    coordinates points;
    std::span<const triangle_ids> triangles;
};

/// A plane through three corners of the grid. It looks to where they run counterclockwise.
using corners = std::array<vec3d, 3>;

/// The axes on which a triangle is looked at, so that it runs counterclockwise and is never seen edge-on.
struct view {
    int u = 0, v = 0;
    int depth() const { return 3 - u - v; }
    /// Whether the triangle looks along its depth axis, or against it.
    int facing() const { return v == (u + 1) % 3 ? 1 : -1; }
};

/// A point of the arrangement: a corner, or where planes cross. Crossings are never rounded: `at` lies within Off of
/// the point, and what that can't decide is computed from the definition.
struct node {
    enum class kind : unsigned char { corner, on_line, on_planes };
    vec3d at;
    kind made = kind::corner;
    /// The vertex; two vertices and a plane; or three planes.
    std::array<long long, 3> of{};
};

/// A point with its exact coordinates x / w, y / w, z / w; w is positive.
struct exact_point {
    vec3d at;
    std::array<wide, 3> x;
    wide w;
};

/// Both meshes on a common grid of whole numbers, finer than single precision, on which every sign is exact and so
/// no two decisions can disagree. Vertices and triangles of the second mesh are numbered after those of the first.
class space {
public:
    static constexpr double Off = 0x1p-7;

    space(const surface& first, const surface& second);

    int mesh_of(int triangle) const { return triangle >= m_firstTriangles; }
    int vertex_start(int mesh) const { return mesh * m_firstPoints; }
    int triangle_start(int mesh) const { return mesh * m_firstTriangles; }
    int vertices() const { return m_firstPoints + m_meshes[1].points.size(); }
    int triangles() const { return m_firstTriangles + static_cast<int>(m_meshes[1].triangles.size()); }
    const surface& mesh(int which) const { return m_meshes[which]; }

    std::array<int, 3> ids(int triangle) const {
        const int m = mesh_of(triangle), start = vertex_start(m);
        const triangle_ids& t = m_meshes[m].triangles[triangle - triangle_start(m)];
        return {start + static_cast<int>(t[0]), start + static_cast<int>(t[1]), start + static_cast<int>(t[2])};
    }
    vec3d corner(int vertex) const {
        const int m = vertex >= m_firstPoints;
        return to_grid(m_meshes[m].points[vertex - vertex_start(m)]);
    }
    corners triangle(int id) const {
        const auto [a, b, c] = ids(id);
        return {corner(a), corner(b), corner(c)};
    }
    vec3d to_grid(const vec3d& p) const {
        return {std::rint(p.x * m_scale), std::rint(p.y * m_scale), std::rint(p.z * m_scale)};
    }
    vec3d from_grid(const vec3d& p) const { return p * (1 / m_scale); }
    /// How far the grid, and boxes in single precision, can be from the coordinates given.
    double slack() const { return m_slack; }

    /// A triangle's own plane, or the one through its edge 0, 1 or 2 and along its depth axis.
    static long long plane_of(int triangle, int edge = -1) { return 4LL * triangle + edge + 1; }
    corners plane(long long code) const;

    node at_corner(int vertex) const;
    /// Where the line through two vertices, on different sides of the plane, crosses it.
    node on_line(int from, int to, long long plane) const;
    node on_planes(const std::array<long long, 3>& planes) const;

    /// The sign of p's distance from a plane.
    int side(const corners& plane, const node& p) const;
    /// 1 when p, q, r run counterclockwise, 0 on a line.
    int turn(const view& v, const node& p, const node& q, const node& r) const;
    /// The sign of p - q on an axis.
    int compare(int axis, const node& p, const node& q) const;
    bool same(const node& p, const node& q) const;

    exact_point exact(const node& p) const;
    /// A point inside the triangle of three nodes.
    exact_point inside(const node& p, const node& q, const node& r) const;

private:
    surface m_meshes[2];
    int m_firstPoints = 0, m_firstTriangles = 0;
    double m_scale = 1, m_slack = 0;
};

/// Exact signs, as those above.
int side(const corners& plane, const vec3d& p);
int side(const corners& plane, const exact_point& p);
int turn(const view& v, const vec3d& p, const vec3d& q, const exact_point& r);
int turn(const view& v, const vec3d& p, const vec3d& q, const vec3d& r);
/// False for a triangle without area.
bool find_view(const corners& triangle, view& v);

}  // namespace ml::csg::exact
