#pragma once

#include <queue>
#include <unordered_map>
#include <vector>

#include "VexelCAD/library/cut/surface_curve.h"

namespace ml::csg {

/// So close to the end of an edge, as a part of its length, counts as the end.
inline constexpr double NearEnd = 0x1p-24;

surface_point at_point(int id, int polygon);
/// `t` of the way from a to b.
surface_point at_edge(int a, int b, double t, int polygon);

/// Finds the way over the surface from one place to another, along the plane through both that stands upright on the
/// surface there. Keep one object for many searches.
class way_finder {
public:
    way_finder(const curve_ground& ground, path_cost cost) : m_ground(ground), m_cost(cost) {}

    /// Adds the places between the two. False when no way leads there.
    bool find(const surface_point& from, const surface_point& to, std::vector<surface_point>& way);

private:
    struct node {
        surface_point place;
        vec3d position;
        double distance = std::numeric_limits<double>::max();
        int before = -1;
        bool done = false;
    };

    vec3d normal(int polygon) const;
    void lay_plane(int from, int to);
    int add(const surface_point& place, const vec3d& position);
    void relax(int from, int to);
    /// Goes on to the places on the edges of the triangles around: one on each.
    void expand(int current);
    void visit(int current, const surface_point& place);
    surface_point cross_edge(int a, int b, int polygon, const vec3d& from) const;

    const curve_ground& m_ground;
    const path_cost m_cost;
    vec3d m_start, m_end, m_plane;
    std::vector<node> m_nodes;  ///< the start, the end, and what was found on the way
    std::unordered_map<long long, int> m_ids;
    using entry = std::pair<double, int>;
    std::priority_queue<entry, std::vector<entry>, std::greater<>> m_queue;
    std::vector<int> m_polygons, m_goals;
};

}  // namespace ml::csg
