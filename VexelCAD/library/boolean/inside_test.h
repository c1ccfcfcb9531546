#pragma once

#include "VexelCAD/library/boolean/mesh_data.h"
#include "VexelCAD/library/boolean/space.h"

namespace ml::csg::exact {

/// How often a mesh goes round a point: 0 outside, 1 inside, more where parts of the mesh overlap.
struct winding {
    int besides = 0;       ///< without the triangles that the point lies on
    int up = 0, down = 0;  ///< those, by the direction in which they look on the axis
    int first = -1;        ///< the first of them

    /// With the point moved a little along the axis, or against it.
    int moved(int direction) const { return direction > 0 ? besides : besides + up - down; }
    /// With the triangles moved a little, so that the point lies outside, or inside.
    int outside() const { return besides - down; }
    int inside() const { return besides + up; }
};

/// Exact for any point. Open parts of the mesh count only where the point lies on them. `axis` must not lie in the
/// plane of triangles that the point lies on.
winding find_winding(const space& in, const mesh_data& data, int mesh, const exact_point& p, int axis);

}  // namespace ml::csg::exact
