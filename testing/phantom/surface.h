#pragma once

#include <functional>

#include "testing/phantom/mesh.h"
#include "testing/phantom/vec.h"

namespace phantom {

using Distance = std::function<double(Vec)>;

/// A closed sharp edge of a solid, which may be one part of a field.
struct Crease {
    Line line;
    Distance solid;
};

/// A solid given by its signed distance.
struct Field {
    Vec low, high;  ///< a box around it
    /// The distance, right within `reach` of a point; it may leave out what is farther away.
    std::function<Distance(Vec centre, double reach)> near;
    std::vector<Crease> creases;  ///< the mesh shall follow them
};

/// The surface with about this many triangles. Its points lie on the exact surface.
Mesh Surface(const Field& field, int triangles);

/// Removes triangles with a corner of which `goes` is true, and points that no triangle uses any more.
void RemovePoints(Mesh& mesh, const std::function<bool(std::uint32_t)>& goes);

/// Moves a closed chain of the mesh's edges onto a crease.
void Follow(Mesh& mesh, const Crease& crease);

}  // namespace phantom
