#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/library/boolean/arrangement.h"
#include "VexelCAD/library/boolean/mesh_data.h"
#include "VexelCAD/library/ml/graph.h"

namespace ml::csg::exact {

/// The parts into which the common lines cut both meshes, each with its place towards the other mesh.
class patches {
public:
    struct patch {
        int mesh = 0;
        /// How often the other mesh goes round it. Where both surfaces coincide it is found twice: with the first
        /// mesh shrunk by next to nothing, and with the first mesh grown.
        int shrunk = 0, grown = 0;
        /// The same for meshes that cross themselves: whether each mesh's body is on the side that the patch faces
        /// and on the one behind it. Of patches that coincide, one stands for all.
        bool settled = false, hidden = false;
        std::array<bool, 2> ahead{}, behind{};
        /// Its outline on the other mesh isn't closed: the cut runs out over the mesh's own border.
        bool runs_out = false;
        /// It passes through the other mesh's surface, because that has a hole there: no side is right for it.
        bool leaks = false;
    };

    patches(const arrangement& divided, const mesh_data& first, const mesh_data& second);
    /// `outlines`: whether runs_out is wanted. `within`: the meshes are divided at crossings of their own too. Then
    /// triangles belong together over edges, since surfaces can touch in corners; or, with `corners`, all around a
    /// corner after all, which needles without area need.
    Status classify(bool outlines, bool within, bool corners, Job& job);
    /// Whether a mesh overlaps itself next to the other one, by more than rounding does.
    bool overlap() const;
    /// Whether a result has parts of which nobody can say whether they belong to it.
    bool leak(std::uint16_t code) const;

    const patch& of_region(int region) const { return m_patches[m_number[m_regionRoots[region]]]; }
    /// Of a triangle that isn't divided.
    const patch& of_triangle(int triangle) const { return m_patches[m_number[m_roots[element_of(triangle)]]]; }

private:
    struct votes {
        int inside = 0, outside = 0;
        bool closed = false;  ///< a closed part of the other mesh is next to it
    };
    /// A point inside a patch, and how its triangle looks along an axis.
    struct sample {
        exact_point at;
        int triangle, axis, facing;
    };
    sample take_sample(int id) const;
    /// What stands for a triangle that isn't divided: one of its corners, or itself.
    int element_of(int triangle) const { return m_byEdges ? triangle : m_in.ids(triangle)[0]; }
    void connect();
    void connect_corners(graph::detail::disjoint_sets& sets) const;
    void connect_edges(graph::detail::disjoint_sets& sets) const;
    void number();
    void vote();
    void find_open_outlines();
    void settle(int id);
    void settle_within(int id);
    void limit();

    const arrangement& m_divided;
    const space& m_in;
    const mesh_data* m_data[2];
    bool m_byEdges = false;
    buffer<int> m_roots;              // by element
    buffer<int> m_regionRoots;        // by region
    buffer<int> m_number;             // the patch of each root
    buffer<arrangement::rim> m_rims;  // by edge
    std::vector<patch> m_patches;
    std::vector<int> m_samplePiece, m_sampleTriangle;
    std::vector<votes> m_votes;
};

}  // namespace ml::csg::exact
