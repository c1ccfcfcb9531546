#pragma once

#include <functional>

#include "testing/phantom/mesh.h"
#include "testing/phantom/vec.h"

namespace phantom {

/// A solid given by its signed distance.
struct Field {
    using Distance = std::function<double(Vec)>;

    Vec low, high;  ///< a box around it
    /// The distance, right within `reach` of a point; it may leave out what is farther away.
    std::function<Distance(Vec centre, double reach)> near;
    std::vector<Line> creases;  ///< closed sharp edges that the mesh shall follow
};

/// The surface with about this many triangles. Its points lie on the exact surface.
Mesh Surface(const Field& field, int triangles);

}  // namespace phantom
