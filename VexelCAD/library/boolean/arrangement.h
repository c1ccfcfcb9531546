#pragma once

#include <cstdint>
#include <vector>

#include "VexelCAD/library/boolean/contact.h"
#include "VexelCAD/library/boolean/mesh_data.h"
#include "VexelCAD/library/boolean/node_table.h"
#include "VexelCAD/library/boolean/splitter.h"
#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/rtree.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ml::csg::exact {

/// Both meshes divided along their common lines. Triangles that touch the other mesh are divided into pieces, which
/// use the same nodes on both sides of every edge; the others stay whole.
class arrangement {
public:
    struct piece {
        std::array<int, 3> nodes;
        int triangle;
        int region;  ///< pieces of a triangle that no line separates share it
    };
    struct rim {
        int from, to, apex;
        int triangle;
        int region;
    };

    struct lines {
        std::vector<std::pair<int, int>> edges;  ///< between points, with the first mesh's part inside on their left
        std::vector<vec3d> points;
    };

    explicit arrangement(const space& in) : m_in(in), m_table(in, 0) {}
    Status build(const mesh_data& first, const mesh_data& second, own_crossings own, Job& job);
    /// Only the lines along which the meshes meet, without dividing anything.
    Result<lines> find_curve(const mesh_data& first, const mesh_data& second, Job& job);

    const space& in() const { return m_in; }
    const std::vector<node>& nodes() const { return m_table.nodes(); }
    /// Whether a triangle was divided, or looked at: its pieces stand for it.
    bool is_divided(int triangle) const { return m_slot[triangle] >= 0; }
    /// Whether a triangle is there in both meshes. Such areas are divided only along their border.
    bool is_double(int triangle) const { return !m_double.empty() && m_double[triangle]; }
    /// The node at a vertex of a divided triangle, or -1.
    int node_of(int vertex) const { return m_nodeOf[vertex]; }
    /// Whether a node lies where surfaces meet.
    bool is_shared(int id) const { return m_shared[id]; }

    const buffer<piece>& pieces() const { return m_pieces; }  ///< those of the first mesh first
    const buffer<rim>& rims() const { return m_rims; }        ///< the edges of pieces that other pieces may share
    int regions() const { return m_regions; }
    /// Whether the edge lies on both meshes.
    bool is_common(int from, int to) const;
    /// Whether the surfaces meet there at an angle, or the area that they share ends.
    bool is_curve(int from, int to) const;

private:
    struct line {
        std::array<int, 2> ends, triangles, edges;  // edges: of each triangle, or -1
        bool inPlane;
    };
    struct on_edge {
        std::uint64_t edge;
        int node;
        friend auto operator<=>(const on_edge&, const on_edge&) = default;
    };
    struct on_line {
        int line, node;
        friend auto operator<=>(const on_line&, const on_line&) = default;
    };

    buffer<contact> find_contacts_between(const mesh_data& first, const mesh_data& second, Job& job);
    void name_triangles(const buffer<contact>& contacts, bool within);
    void name_nodes(const buffer<contact>& contacts);
    void sort_edges();
    void sort_extras();
    std::span<const on_edge> nodes_on(std::uint64_t edge) const;
    void nodes_on(int triangle, int edge, std::vector<int>& out) const;
    void chain(int line, std::vector<int>& out) const;
    bool spread();
    void list_lines();
    void split(int slot, splitter& with, std::vector<int>& outline, std::vector<cut>& cuts);
    void split_flat(int slot, const std::vector<int>& outline);
    Status split_all(Job& job);
    bool settle_meetings();
    Status find_lines(const mesh_data& first, const mesh_data& second, own_crossings own, Job& job);
    void mark_lines();
    void gather();

    const space& m_in;
    node_table m_table;
    buffer<int> m_slot, m_nodeOf;
    std::vector<unsigned char> m_shared, m_double;
    std::vector<int> m_triangles;  // the divided ones, ascending
    std::vector<line> m_lines;
    std::vector<on_edge> m_onEdges;        // sorted by edge, then along it
    std::vector<on_line> m_extras;         // points on lines besides their ends, sorted the same way
    buffer<int> m_lineIds, m_lineOffsets;  // the lines inside each divided triangle
    std::vector<split_result> m_results;
    std::vector<std::uint64_t> m_common, m_curve;  // sorted
    buffer<piece> m_pieces;
    buffer<rim> m_rims;
    int m_regions = 0;
};

inline std::uint64_t edge_key(int a, int b) {
    return a < b ? static_cast<std::uint64_t>(a) << 32 | static_cast<unsigned>(b)
                 : static_cast<std::uint64_t>(b) << 32 | static_cast<unsigned>(a);
}

}  // namespace ml::csg::exact
