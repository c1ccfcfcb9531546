#pragma once

#include <array>
#include <span>
#include <utility>
#include <vector>

#include "VexelCAD/library/boolean/space.h"

namespace ml::csg::exact {

/// A line between two nodes along which a triangle must be divided.
struct cut {
    int from, to;
    int id;  ///< the caller's name for it
};

/// What a triangle becomes. Nodes are the caller's.
struct split_result {
    struct piece {
        std::array<int, 3> nodes;
        int region;  ///< pieces that no cut separates share it
    };
    /// An edge of a piece on a cut or on the triangle's outline, in the piece's direction.
    struct rim {
        int from, to, apex, region;
    };
    /// Cuts that meet elsewhere than at their ends: `node` lies on `cut`, or is -1 where `cut` and `other` cross.
    struct meeting {
        int cut, other, node;
    };
    std::vector<piece> pieces;
    std::vector<rim> rims;
    std::vector<meeting> meetings;
    int regions = 0;
};

/// Divides triangles along cuts by a constrained Delaunay triangulation. Whether points lie left or right is decided
/// exactly; only the choice between two valid diagonals isn't. One object serves one thread.
class splitter {
public:
    explicit splitter(const space& in, const std::vector<node>& nodes) : m_in(in), m_nodes(nodes) {}

    /// `outline` holds the nodes around the triangle, corners included, each once. It starts with corner 0, and
    /// `corners` tells where the three are.
    void run(const view& how, std::span<const int> outline, const std::array<int, 3>& corners,
             std::span<const cut> cuts, split_result& out);

private:
    struct face {
        int v[3];  // counterclockwise
        int n[3];  // across the edge from v[i] to v[i + 1]
        int c[3];  // the cut on that edge, or None
    };
    struct place {
        int face, edge;
    };
    static constexpr int None = -1, Outline = -2;

    const node& at(int v) const { return m_nodes[m_ids[v]]; }
    int turn(int a, int b, int c) const { return m_in.turn(m_view, at(a), at(b), at(c)); }
    int local(int id) const;
    void make_vertices(std::span<const int> outline, std::span<const cut> cuts);
    void make_outline(int count, const std::array<int, 3>& corners);
    void insert(int v);
    void insert_on_edge(place where, int v);
    void set(int f, int a, int b, int c, std::array<int, 3> n, std::array<int, 3> cuts);
    void relink(int f, int from, int to);
    place find(int from, int to) const;
    template <class Visit>
    void around(int v, Visit&& visit) const;
    bool can_flip(place where) const;
    void flip(place where);
    void improve();
    void enforce(const cut& wanted, split_result& out);
    void clear_way(int from, int to);
    void report(split_result& out);

    const space& m_in;
    const std::vector<node>& m_nodes;
    view m_view;
    std::vector<int> m_ids;                    // the node of each vertex
    std::vector<std::pair<int, int>> m_order;  // nodes and their vertices, by node
    std::vector<int> m_face;                   // a face at each vertex
    std::vector<face> m_faces;
    std::vector<std::pair<int, int>> m_doubtful;  // edges that may have to be flipped
    std::vector<std::pair<int, int>> m_crossing;
    std::vector<int> m_region, m_stack;
    int m_last = 0;
};

}  // namespace ml::csg::exact
