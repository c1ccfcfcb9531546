#include <algorithm>
#include <numeric>

#include "VexelCAD/library/remesh/neighbourhoods.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/shape_limits.h"

namespace ml::csg {
namespace {

// However long the edges are to be: by how many millimetres one merge may cut off a bend, of the surface or a crease.
constexpr double Flattened = 0.05, Straightened = 0.01;

struct short_edge {
    float length2;
    int a, b;
    auto operator<=>(const short_edge&) const = default;
};

/// Whether the boundary runs nearly straight through the point, so that it can do without it.
bool is_straight(const edit_mesh& m, int point) {
    vec3d sides[2];
    int count = 0;
    m.around(point, [&](int c) {
        const int p = edit_mesh::prev(c);
        if (m.twin[c] < 0 && count < 2) sides[count++] = vec3d(m.points[m.target(c)]) - vec3d(m.points[point]);
        if (m.twin[p] < 0 && count < 2) sides[count++] = vec3d(m.points[m.corners[p]]) - vec3d(m.points[point]);
    });
    return count == 2 && dot(normalized(sides[0]), normalized(sides[1])) < -0.9;
}

/// Whether a point of a crease can merge into its neighbour on it, and the crease runs on as it did.
bool can_slip(const edit_mesh& m, int from, int to, double depth) {
    if (m.flags[from] & edit_mesh::corner) return false;
    int other = -1;
    bool joined = false;
    m.along_creases(from, [&](int, int k) {
        if (k == to)
            joined = true;
        else
            other = k;
    });
    if (!joined || other < 0) return false;
    const vec3d a(m.points[to]), way = vec3d(m.points[other]) - a, p = vec3d(m.points[from]) - a;
    return dot(way, p) > 0 && length2(cross(way, p)) <= depth * depth * length2(way);
}

}  // namespace

long collapse_short_edges(edit_mesh& m, float shortest, float longest, bool keepBoundary, bool checkShape, int round) {
    shape_limits limits{.normal = -1, .longest = longest};
    if (checkShape) limits.normal = 0.7, limits.depth = std::min(0.05 * longest, Flattened);
    const auto stays = [&](int i) { return m.flags[i] & edit_mesh::held & ~edit_mesh::corner; };
    const auto merge = [&](int from, int to) {
        const bool rim = m.flags[from] & edit_mesh::boundary;
        if (rim && keepBoundary) return false;
        if (m.flags[from] & edit_mesh::crease && !can_slip(m, from, to, std::min(limits.depth, Straightened)))
            return false;
        if (rim && m.sharp.empty() && !(m.flags[to] & edit_mesh::boundary && is_straight(m, from))) return false;
        const int c = m.find_edge(from, to);
        if (c < 0 || !m.can_collapse(c, from) || !keeps_shape(m, from, to, m.points[to], limits)) return false;
        m.collapse(c, from);
        return true;
    };
    const long before = m.triangle_count();
    // What lies between two pieces has its turn in the second round.
    const neighbourhoods halves[2] = {{m, 2 * round}, {m, 2 * round + 1}};
    for (const neighbourhoods& pieces : halves) {
        const bool again = &pieces != halves;
        pieces.for_each([&](int, std::span<const int> points) {
            std::vector<short_edge> edges;
            for (const int a : points)
                if (!stays(a))
                    m.neighbours(a, [&](int b) {
                        if (b < a || !pieces.share(a, b)) return;
                        const float d = distance2(m.points[a], m.points[b]);
                        if (d < shortest * shortest && !stays(b) && pieces.is_inner(a, b) &&
                            !(again && halves[0].is_inner(a, b)))
                            edges.push_back({d, a, b});
                    });
            std::sort(edges.begin(), edges.end());
            for (const auto& [d, a, b] : edges)
                if (!((m.flags[a] | m.flags[b]) & edit_mesh::removed) && !merge(b, a)) merge(a, b);
        });
    }
    m.compact();
    return before - m.triangle_count();
}

}  // namespace ml::csg
