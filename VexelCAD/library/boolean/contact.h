#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/boolean/space.h"

namespace ml::csg::exact {

/// What a triangle of the first and one of the second mesh have in common: a point or a line. Triangles in one plane
/// have a contact for each edge of one that reaches into the other.
struct contact {
    struct end {
        /// A vertex; or where the line from one vertex to another crosses a plane.
        int vertex, to;
        long long plane;
        /// For each triangle the edges (bits 0 to 2) on which the point lies; a corner lies on two.
        std::array<unsigned char, 2> edges;
    };
    std::array<int, 2> triangles;
    int count;      ///< ends: 1 or 2; 0 when a triangle has no area, so that only its neighbours can tell
    bool in_plane;  ///< the triangles lie in one plane
    std::array<end, 2> ends;

    node node_at(const space& in, int which) const {
        const end& e = ends[which];
        return e.to < 0 ? in.at_corner(e.vertex) : in.on_line(e.vertex, e.to, e.plane);
    }
    /// The edge of a triangle that the whole contact lies on, or -1.
    int edge_of(int mesh) const {
        const int shared = ends[0].edges[mesh] & ends[count - 1].edges[mesh];
        return shared == 0 ? -1 : __builtin_ctz(static_cast<unsigned>(shared));
    }
};

/// A triangle with what the tests need of it.
struct face_view {
    int id;
    std::array<int, 3> vertices;
    corners at;
    view look;
    bool flat;  ///< has no area

    face_view(const space& in, int triangle)
        : id(triangle), vertices(in.ids(triangle)), at(in.triangle(triangle)), flat(!find_view(at, look)) {}
};

/// Appends all contacts of two triangles, the first one from the first mesh.
void find_contacts(const face_view& first, const face_view& second, std::vector<contact>& out);

}  // namespace ml::csg::exact
