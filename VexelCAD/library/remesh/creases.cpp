/*
 * Finds the sharp edges of a mesh and classifies its points as lying on a crease, at a corner, or
 * neither. An edge is sharp when it has no neighbour or its two triangles bend strongly;
 * drop_specks then clears small groups of inner ones. The points come last, because their flags
 * follow from the sharp edges that are left.
 */
#include <algorithm>
#include <array>
#include <numeric>

#include "VexelCAD/library/ml/box.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/shape_limits.h"

namespace ml::csg {
namespace {

constexpr double CreaseCosine = 0.8;  // 37 degrees
// The two ways out of a crease point must be more than about 134 degrees apart.
constexpr double CornerCosine = -0.7;

/// Roughness makes sharp edges too, but none that lead anywhere: groups smaller than `least` are dropped.
void drop_specks(edit_mesh& m, float least) {
    std::vector<int> group;
    const auto find = [&](int i) {
        while (group[i] != i) i = group[i] = group[group[i]];
        return i;
    };
    std::vector<int> inner;
    // Each inner edge is taken once, from the lower of its two corners. Edges without a twin are
    // left out and thus stay sharp.
    for (int c = 0; c < static_cast<int>(m.corners.size()); ++c)
        if (m.sharp[c] && m.twin[c] > c) inner.push_back(c);
    if (inner.empty()) return;
    group.resize(m.point_count());
    std::iota(group.begin(), group.end(), 0);
    for (const int c : inner) group[find(m.corners[c])] = find(m.target(c));
    std::vector<box3f> rooms(m.point_count());
    for (const int c : inner) {
        // A group's box is stored under its root. Its diagonal is the group's size: 3 by 4 by 0
        // gives 5.
        box3f& room = rooms[find(m.corners[c])];
        room.add(m.points[m.corners[c]]);
        room.add(m.points[m.target(c)]);
    }
    for (const int c : inner) {
        const box3f& room = rooms[find(m.corners[c])];
        if (distance2(room.min, room.max) < least * least) m.sharp[c] = m.sharp[m.twin[c]] = 0;
    }
}

}  // namespace

void find_creases(edit_mesh& m, float least) {
    m.sharp.resize(m.corners.size());
    buffer<vec3f> normals(m.triangle_count());
    alg::parallel_for(m.triangle_count(), [&](long t) {
        normals[t] = vec3f(normalized(
            area_vector(m.points[m.corners[3 * t]], m.points[m.corners[3 * t + 1]], m.points[m.corners[3 * t + 2]])));
    });
    alg::parallel_for(static_cast<long>(m.corners.size()), [&](long c) {
        const int t = m.twin[c];
        // Corner c belongs to triangle c / 3. The normals must all be ready before this loop
        // starts.
        m.sharp[c] = t < 0 || dot(normals[c / 3], normals[t / 3]) < CreaseCosine;
    });
    drop_specks(m, least);
    alg::parallel_for(m.point_count(), [&](long i) {
        vec3d ways[2];
        int count = 0, open = 0;
        m.along_creases(static_cast<int>(i), [&](int c, int other) {
            if (count < 2) ways[count] = normalized(vec3d(m.points[other]) - vec3d(m.points[i]));
            ++count;
            open += m.twin[c] < 0;
        });
        m.flags[i] &= ~(edit_mesh::crease | edit_mesh::corner);
        if (count == 0) return;
        // A crease runs through a point with two sharp edges in nearly opposite directions, both
        // on the boundary or both inside. An end, a fork, a sharp turn, or a change from boundary
        // to inner crease makes a corner.
        const bool runs = count == 2 && open != 1 && dot(ways[0], ways[1]) < CornerCosine;
        m.flags[i] |= runs ? edit_mesh::crease : edit_mesh::corner;
    });
}

}  // namespace ml::csg
