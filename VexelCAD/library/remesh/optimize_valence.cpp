/*
 * Flips edges to bring points closer to six triangles around them, or four on a boundary, where
 * the surface stays level enough. The surplus of each point is counted once and then updated by
 * each flip, because later edges are judged by it. Two passes over different divisions into pieces
 * give an edge that straddles pieces in the first a chance in the second.
 */
#include <cstdlib>

#include "VexelCAD/library/remesh/neighbourhoods.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/shape_limits.h"

namespace ml::csg {
namespace {

/// Whether two triangles face about the same way; one without area faces any.
bool is_level(const vec3d& a, const vec3d& b) {
    // The bound is a cosine, so normals up to about 45 degrees apart pass; a zero vector makes
    // both sides 0 and passes too.
    return dot(a, b) >= 0.7 * length(a) * length(b);
}

}  // namespace

void optimize_valence(edit_mesh& m, int round) {
    // How many triangles each point has beyond its due.
    buffer<int> excess(m.point_count());
    alg::parallel_for(m.point_count(), [&](long i) {
        int around = 0;
        m.around(static_cast<int>(i), [&](int) { ++around; });
        excess[i] = around - (m.flags[i] & edit_mesh::boundary ? 4 : 6);
    });
    const auto improve = [&](const neighbourhoods& pieces, int c) {
        const int across = m.twin[c], a = m.corners[c], b = m.target(c);
        if (across < 0) return;
        const int p = m.corners[edit_mesh::prev(c)], q = m.corners[edit_mesh::prev(across)];
        if ((m.flags[p] | m.flags[q]) & edit_mesh::tangled) return;  // who touches them isn't known
        // A flip changes the counts of all four points, so it is left out unless they share a
        // piece.
        if (!pieces.share(a, b) || !pieces.share(a, p) || !pieces.share(a, q)) return;
        const auto now = std::abs(excess[a]) + std::abs(excess[b]) + std::abs(excess[p]) + std::abs(excess[q]);
        // The edge leaves a and b and joins p and q. Excesses of 1, 1, -1, -1 fall from a sum of 4
        // to 0, which is worth a flip; four zeros would rise from 0 to 4.
        const auto then =
            std::abs(excess[a] - 1) + std::abs(excess[b] - 1) + std::abs(excess[p] + 1) + std::abs(excess[q] + 1);
        if (then >= now || !pieces.is_inner(a, b)) return;
        if ((m.is_held(a) && m.is_held(b)) || (m.is_held(p) && m.is_held(q))) return;
        const vec3f &A = m.points[a], &B = m.points[b], &P = m.points[p], &Q = m.points[q];
        const vec3d old1 = area_vector(A, B, P), old2 = area_vector(B, A, Q);
        const vec3d new1 = area_vector(Q, B, P), new2 = area_vector(P, A, Q);
        if (!(length2(new1) > 0 && length2(new2) > 0)) return;
        if (!m.faces_out(new1, q, b, p) || !m.faces_out(new2, p, a, q)) return;
        if (!is_level(old1, old2) || !is_level(new1, new2) || !is_level(old1 + old2, new1)) return;
        if (!is_level(old1 + old2, new2) || !m.can_flip(c)) return;
        m.flip(c);
        --excess[a], --excess[b], ++excess[p], ++excess[q];
    };
    for (int half = 0; half < 2; ++half) {
        const neighbourhoods pieces(m, 2 * round + half);
        pieces.for_each([&](int, std::span<const int> points) {
            std::vector<int> edges;
            for (const int a : points) {
                // The list is made before the flips, since they change the fan being walked. An
                // edge is taken from its lower end only, so it isn't tried twice.
                edges.clear();
                m.around(a, [&](int c) {
                    if (a < m.target(c)) edges.push_back(c);
                });
                // A flip may have put another edge in a corner's place.
                for (const int c : edges)
                    if (m.corners[c] == a) improve(pieces, c);
            }
        });
    }
}

}  // namespace ml::csg
