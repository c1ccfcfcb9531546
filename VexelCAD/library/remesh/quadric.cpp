/*
 * Sums up for each point how far a place is from the planes of the triangles around it, with extra
 * planes along edges where the surface ends or folds back. A point's sum is gathered locally and
 * stored in its own slot, so points can be handled in parallel.
 */
#include "VexelCAD/library/remesh/quadric.h"

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/shape_limits.h"

namespace ml::csg {

buffer<lin_alg::triangle_quadric_t> point_quadrics(const edit_mesh& m) {
    buffer<lin_alg::triangle_quadric_t> quadrics(m.point_count());
    alg::parallel_for(m.point_count(), [&](long i) {
        lin_alg::triangle_quadric_t sum;
        const vec3d here(m.points[i]);
        const auto rim = [&](int c, const vec3d& normal) {
            // A plane upright on an open or folded edge holds the outline in place.
            const vec3d a(m.points[m.corners[c]]), edge = vec3d(m.points[m.target(c)]) - a;
            sum += lin_alg::triangle_quadric_t::plane(normalized(cross(edge, normal)), a, 3 * length2(edge));
        };
        // Besides an edge without a twin, one whose two triangles face more than 90 degrees apart
        // counts as an end. Only the sign matters, so the normals needn't have unit length.
        const auto ends = [&](int c, const vec3d& normal) {
            const int t = m.twin[c];
            return t < 0 || dot(normal, area_vector(m.points[m.corners[t]], m.points[m.target(t)],
                                                    m.points[m.corners[edit_mesh::prev(t)]])) < 0;
        };
        m.around(static_cast<int>(i), [&](int c) {
            const int p = edit_mesh::prev(c);
            const vec3d n = area_vector(m.points[i], m.points[m.target(c)], m.points[m.corners[p]]);
            const double area = length(n);
            // Without area there is no direction, and the division below would spoil the whole
            // sum.
            if (!(area > 0)) return;
            sum += lin_alg::triangle_quadric_t::plane(n / area, here, area);
            // Corners c and p start the two edges that touch this point; the third edge is left to
            // its own ends.
            if (ends(c, n)) rim(c, n / area);
            if (ends(p, n)) rim(p, n / area);
        });
        quadrics[i] = sum;
    });
    return quadrics;
}

}  // namespace ml::csg
