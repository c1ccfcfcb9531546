/*
 * Keeps a copy of a mesh's surface and brings places back onto it by walking from triangle to
 * triangle. The constructor copies the mesh, cuts the copy's neighbour links at sharp edges and
 * takes each point's home from its first corner. find_homes searches a tree for homes that are
 * still missing, and settle needs such a home to start from. Creases are kept apart as segments
 * for settle_on_crease.
 */
#include "VexelCAD/library/remesh/surface_walk.h"

#include <array>

#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/remesh/shape_limits.h"

namespace ml::csg {

surface_walk::surface_walk(edit_mesh& m) : m_points(m.points), m_corners(m.corners), m_twin(m.twin) {
    m.home.resize(m.point_count());
    m.facing.resize(m.point_count());
    alg::parallel_for(m.point_count(), [&](long i) {
        m.home[i] = m.start[i] < 0 ? -1 : m.start[i] / 3;
        // Points on a crease or corner get a zero vector, since no single direction fits the
        // surfaces that meet there.
        m.facing[i] =
            m.home[i] < 0 || m.flags[i] & (edit_mesh::crease | edit_mesh::corner) ? vec3f() : normal(m.home[i]);
    });
    alg::parallel_for(static_cast<long>(m_twin.size()), [&](long c) {
        if (m.sharp[c]) m_twin[c] = -1;
    });
    std::vector<std::array<int, 2>> ends;
    // Reads the mesh's own twins, as the copy's are already cut. A shared edge is taken from its
    // higher corner only; a border edge has twin -1 and passes as well.
    for (int c = 0; c < static_cast<int>(m.corners.size()); ++c)
        if (m.sharp[c] && m.twin[c] < c) ends.push_back({m.corners[c], m.target(c)});
    m_creases = {m.points, ends};
}

void surface_walk::find_homes(edit_mesh& m) {
    const buffer<int> lost = alg::parallel_transform_if<int>(
        m.point_count(),
        [&](long i) {
            return m.home[i] < 0 && m.start[i] >= 0 && !(m.flags[i] & (edit_mesh::crease | edit_mesh::held));
        },
        [](long i) { return static_cast<int>(i); });
    if (lost.empty()) return;
    // The tree is built when a home is first missing and then kept, as the copied surface doesn't
    // change.
    if (!m_tree) {
        buffer<triangle_ids> triangles(m_corners.size() / 3);
        alg::parallel_for(static_cast<long>(triangles.size()), [&](long t) {
            triangles[t] = {m_corners[3 * t], m_corners[3 * t + 1], m_corners[3 * t + 2]};
        });
        m_tree.emplace(m_points, triangles);
    }
    alg::parallel_for(
        static_cast<long>(lost.size()), [&](long i) { m.home[lost[i]] = m_tree->closest(m.points[lost[i]]).id; }, 256);
}

vec3f surface_walk::settle(const vec3f& place, int& home) const {
    const auto look = [&](int t) {
        return geom::closest_point_on_triangle(place, m_points[m_corners[3 * t]], m_points[m_corners[3 * t + 1]],
                                               m_points[m_corners[3 * t + 2]]);
    };
    auto best = look(home);
    float least = distance2(best.point, place);
    const auto improve = [&](int t) {
        const auto there = look(t);
        const float d = distance2(there.point, place);
        // Refuses equal and NaN distances, too. Without a strict gain the walk could go back and
        // forth between two triangles for ever.
        if (!(d < least)) return false;
        best = there;
        least = d;
        home = t;
        return true;
    };
    // Each step comes closer, so no triangle has a second turn.
    for (bool again = true; again;) {
        again = false;
        const int c = 3 * home + geom::index_of(best.where);
        if (geom::is_edge(best.where)) {
            again = m_twin[c] >= 0 && improve(m_twin[c] / 3);
        } else if (geom::is_corner(best.where)) {
            // Circles the corner where the walk stood, even if home changes on the way. If a cut
            // or border ends the circle, the triangles on the other side of c are visited from c
            // in the opposite direction.
            int at = c;
            while ((at = m_twin[edit_mesh::prev(at)]) >= 0 && at != c) again |= improve(at / 3);
            if (at < 0)
                for (at = c; (at = m_twin[at]) >= 0;) again |= improve((at = edit_mesh::next(at)) / 3);
        }
    }
    return best.point;
}

vec3f surface_walk::normal(int t) const {
    return vec3f(normalized(
        area_vector(m_points[m_corners[3 * t]], m_points[m_corners[3 * t + 1]], m_points[m_corners[3 * t + 2]])));
}

vec3f surface_walk::settle_on_crease(const vec3f& place) const {
    const auto near = m_creases.closest(place);
    return near ? near.point : place;
}

}  // namespace ml::csg
