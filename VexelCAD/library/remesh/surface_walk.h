#pragma once

#include <optional>

#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/remesh/edit_mesh.h"

namespace ml::csg {

/// A surface as it is before it is edited. Points slide over it from triangle to triangle and never over a crease, so
/// that none changes to the other side of a thin wall or of a fold.
class surface_walk {
public:
    /// Also gives each point of the mesh its home: a triangle here that it lies on. The mesh's creases are known.
    explicit surface_walk(edit_mesh& mesh);

    /// Finds the homes that aren't known.
    void find_homes(edit_mesh& mesh);

    /// The place on the surface nearest to `place` that a way downhill from the triangle `home` leads to. `home`
    /// becomes the triangle there.
    vec3f settle(const vec3f& place, int& home) const;
    vec3f normal(int triangle) const;
    vec3f settle_on_crease(const vec3f& place) const;

private:
    buffer<vec3f> m_points;
    buffer<int> m_corners, m_twin;  // as if the surface were cut open along its creases
    std::optional<rtree::triangles> m_tree;
    rtree::segments m_creases;
};

}  // namespace ml::csg
