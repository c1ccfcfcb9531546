#include "VexelCAD/library/boolean/contact.h"

#include <algorithm>

namespace ml::csg::exact {
namespace {

constexpr int Next[3] = {1, 2, 0};

unsigned char AtCorner(int corner) {
    return static_cast<unsigned char>(1 << corner | 1 << (corner + 2) % 3);
}

/// The common points of two triangles, each once.
class ends_list {
public:
    void add_corner(int vertex, int mesh, int ownEdges, int otherEdges) {
        add({vertex, -1, 0, {}}, mesh, ownEdges, otherEdges);
    }
    void add_crossing(int from, int to, long long plane, int mesh, int ownEdges, int otherEdges) {
        add({from, to, plane, {}}, mesh, ownEdges, otherEdges);
    }
    void flush(int first, int second, bool inPlane, std::vector<contact>& out) {
        if (m_count > 0) out.push_back({{first, second}, m_count, inPlane, m_ends});
        m_count = 0;
    }

private:
    void add(contact::end end, int mesh, int ownEdges, int otherEdges) {
        end.edges[mesh] = static_cast<unsigned char>(ownEdges);
        end.edges[1 - mesh] = static_cast<unsigned char>(otherEdges);
        for (int i = 0; i < m_count; ++i)
            if (m_ends[i].edges == end.edges) return;
        if (m_count < 2) m_ends[m_count++] = end;
    }
    std::array<contact::end, 2> m_ends;
    int m_count = 0;
};

/// The edges of `face` on which a point of its plane lies, or -1 when it lies outside.
int Locate(const face_view& face, const vec3d& p) {
    int edges = 0;
    for (int k = 0; k < 3; ++k) {
        const int side = turn(face.look, face.at[k], face.at[Next[k]], p);
        if (side < 0) return -1;
        if (side == 0) edges |= 1 << k;
    }
    return edges;
}

/// The same for the point where the line from above to below crosses the plane.
int LocateCrossing(const face_view& face, const vec3d& above, const vec3d& below) {
    int edges = 0;
    for (int k = 0; k < 3; ++k) {
        const int side = exact::side({face.at[k], face.at[Next[k]], below}, above);
        if (side < 0) return -1;
        if (side == 0) edges |= 1 << k;
    }
    return edges;
}

/// Where the outline of `own` meets `other`; `sides` tells where own's corners lie.
void AddOutline(const face_view& own, const std::array<int, 3>& sides, const face_view& other, int mesh,
                ends_list& ends) {
    for (int i = 0; i < 3; ++i) {
        const int k = Next[i];
        if (sides[i] == 0) {
            const int edges = Locate(other, own.at[i]);
            if (edges >= 0) ends.add_corner(own.vertices[i], mesh, AtCorner(i), edges);
        } else if (sides[i] * sides[k] < 0) {
            const int above = sides[i] > 0 ? i : k, below = sides[i] > 0 ? k : i;
            const int edges = LocateCrossing(other, own.at[above], own.at[below]);
            if (edges >= 0)
                ends.add_crossing(own.vertices[i], own.vertices[k], space::plane_of(other.id), mesh, 1 << i, edges);
        }
    }
}

bool Between(const vec3d& p, const vec3d& a, const vec3d& b) {
    for (int axis = 0; axis < 3; ++axis)
        if ((p[axis] < a[axis] && b[axis] < p[axis]) || (a[axis] < p[axis] && p[axis] < b[axis])) return true;
    return false;
}

/// Triangles in one plane: the part of each edge of `own` that lies in `other`.
void AddEdgesInPlane(const face_view& own, const face_view& other, int mesh, std::vector<contact>& out) {
    std::array<std::array<int, 3>, 3> across;  // own corner [k] seen from the edge [i] of the other triangle
    for (int i = 0; i < 3; ++i)
        for (int k = 0; k < 3; ++k) across[i][k] = turn(other.look, other.at[i], other.at[Next[i]], own.at[k]);
    ends_list ends;
    for (int k = 0; k < 3; ++k) {
        const int l = Next[k];
        for (const int corner : {k, l}) {
            const int edges = Locate(other, own.at[corner]);
            if (edges >= 0) ends.add_corner(own.vertices[corner], mesh, AtCorner(corner), edges);
        }
        std::array<int, 3> along;  // the other's corners seen from this edge
        for (int i = 0; i < 3; ++i) along[i] = turn(other.look, own.at[k], own.at[l], other.at[i]);
        for (int i = 0; i < 3; ++i) {
            if (along[i] == 0 && Between(other.at[i], own.at[k], own.at[l]))
                ends.add_corner(other.vertices[i], mesh, 1 << k, AtCorner(i));
            if (across[i][k] * across[i][l] < 0 && along[i] * along[Next[i]] < 0)
                ends.add_crossing(own.vertices[k], own.vertices[l], space::plane_of(other.id, i), mesh, 1 << k, 1 << i);
        }
        ends.flush(mesh == 0 ? own.id : other.id, mesh == 0 ? other.id : own.id, true, out);
    }
}

/// False when all three lie on one side.
bool Sides(const face_view& of, const face_view& plane, std::array<int, 3>& sides) {
    for (int i = 0; i < 3; ++i) sides[i] = side(plane.at, of.at[i]);
    return sides[0] == 0 || sides[0] != sides[1] || sides[1] != sides[2];
}

}  // namespace

void find_contacts(const face_view& first, const face_view& second, std::vector<contact>& out) {
    if (first.flat || second.flat) {
        out.push_back({{first.id, second.id}, 0, false, {}});
        return;
    }
    std::array<int, 3> firstSides, secondSides;
    if (!Sides(first, second, firstSides) || !Sides(second, first, secondSides)) return;
    if (firstSides == std::array{0, 0, 0}) {
        AddEdgesInPlane(first, second, 0, out);
        AddEdgesInPlane(second, first, 1, out);
        return;
    }
    ends_list ends;
    AddOutline(first, firstSides, second, 0, ends);
    AddOutline(second, secondSides, first, 1, ends);
    ends.flush(first.id, second.id, false, out);
}

}  // namespace ml::csg::exact
