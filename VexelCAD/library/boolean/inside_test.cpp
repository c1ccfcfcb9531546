/*
 * Counts how often a mesh encloses a point by a ray from the point along the axis. The tree finds
 * triangles whose boxes the ray may meet; find_winding looks at them along the axis and adds the
 * direction of those that hold the point in that view and lie further on. Decide settles ties, so
 * that a ray through an edge counts for one of two neighbours.
 */
#include "VexelCAD/library/boolean/inside_test.h"

namespace ml::csg::exact {
namespace {

/// As turn(), with the point moved by next to nothing when it lies on the line: the same way for all triangles.
int Decide(const view& v, const vec3d& a, const vec3d& b, const exact_point& p) {
    if (const int side = turn(v, a, b, p)) return side;
    const double along = b[v.u] - a[v.u], up = b[v.v] - a[v.v];
    // Neighbours that face alike run their shared edge in opposite directions, so they get
    // opposite answers here and one of them takes the point.
    return up < 0 ? 1 : up > 0 ? -1 : along > 0 ? 1 : along < 0 ? -1 : 0;
}

}  // namespace

winding find_winding(const space& in, const mesh_data& data, int mesh, const exact_point& p, int axis) {
    winding result;
    const view v{(axis + 1) % 3, (axis + 2) % 3};
    const vec3d place = in.from_grid(p.at);
    const double margin = in.slack();
    data.tree->tree().search(
        [&](const box3f& box) {
            return box.min[v.u] - margin <= place[v.u] && place[v.u] <= box.max[v.u] + margin &&
                   box.min[v.v] - margin <= place[v.v] && place[v.v] <= box.max[v.v] + margin &&
                   place[axis] <= box.max[axis] + margin;
        },
        [&](int first, int count) {
            for (int i = first; i < first + count; ++i) {
                const int id = data.tree->tree().items()[i];
                const corners t = in.triangle(in.triangle_start(mesh) + id);
                const int facing = Decide(v, t[0], t[1], p);
                if (facing == 0 || Decide(v, t[1], t[2], p) != facing || Decide(v, t[2], t[0], p) != facing) continue;
                const int beyond = side(t, p);
                if (beyond == 0) {
                    // An open triangle that faces down gives besides 1 and down 1, so outside() is
                    // 0 and inside() is 1.
                    if (!data.is_closed(id) && facing < 0) ++result.besides;  // the far wall that it lacks
                    ++(facing > 0 ? result.up : result.down);
                    result.first = result.first < 0 ? id : std::min(result.first, id);
                } else if (beyond != facing && data.is_closed(id))
                    result.besides += facing;
            }
        });
    return result;
}

}  // namespace ml::csg::exact
