#pragma once

#include <cmath>
#include <span>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"
#include "foundation/Job.h"

/// Editing of triangle meshes by many threads at the same time.
namespace ml::csg {

/// Three corners a triangle: corner c = 3 * triangle + 0, 1 or 2 names its point, and the edge from there to the next
/// corner's point. The same mesh comes out on every run and number of threads.
class edit_mesh {
public:
    enum flag : unsigned char {
        removed = 1,
        locked = 2,  ///< keeps its place, and all edges to it
        boundary = 4,
        tangled = 8,     ///< the triangles around it form no single fan; treated as locked
        undefined = 16,  ///< has no finite place; treated as locked
        crease = 32,     ///< lies on a crease, and stays on it
        corner = 64,     ///< creases end, meet or bend there; keeps its place, but others may merge into it
        held = locked | tangled | undefined | corner,
    };
    /// What lies across an edge when it is no single triangle.
    static constexpr int Open = -1, Tangled = -2;

    edit_mesh() = default;
    /// `protection`: one byte a point, non-zero for those to lock, or empty.
    edit_mesh(std::span<const vec3f> places, std::span<const triangle_ids> triangles,
              std::span<const unsigned char> protection);

    static int next(int c) { return c % 3 == 2 ? c - 2 : c + 1; }
    static int prev(int c) { return c % 3 == 0 ? c + 2 : c - 1; }
    int target(int c) const { return corners[next(c)]; }
    bool is_held(int point) const { return flags[point] & held; }
    int point_count() const { return static_cast<int>(points.size()); }
    int triangle_count() const { return static_cast<int>(corners.size() / 3); }
    bool is_dead(int triangle) const { return corners[3 * triangle] < 0; }

    /// Calls visit(corner) for each triangle of the fan around a point.
    template <class Visit>
    void around(int point, Visit&& visit) const {
        const int first = start[point];
        for (int c = first; c >= 0;) {
            visit(c);
            c = twin[prev(c)];
            if (c == first) break;
        }
    }
    /// Calls visit(point) for each point that shares an edge with `point`.
    template <class Visit>
    void neighbours(int point, Visit&& visit) const {
        int last = -1;
        around(point, [&](int c) {
            visit(target(c));
            last = prev(c);
        });
        if (last >= 0 && twin[last] < 0) visit(corners[last]);
    }

    /// Calls visit(corner, point) for each neighbour along a crease.
    template <class Visit>
    void along_creases(int point, Visit&& visit) const {
        if (sharp.empty()) return;
        around(point, [&](int c) {
            if (sharp[c]) visit(c, target(c));
            if (const int p = prev(c); twin[p] < 0 && sharp[p]) visit(p, corners[p]);
        });
    }

    /// False for a triangle with this normal between these points that has turned over against the surface.
    bool faces_out(const vec3d& normal, int a, int b, int c) const {
        if (facing.empty()) return true;
        const vec3d out(facing[a] + facing[b] + facing[c]);
        return dot(out, normal) >= 0.2 * std::sqrt(length2(out) * length2(normal));
    }

    /// A corner that runs between two neighbours, in either direction; -1 when they share no edge.
    int find_edge(int a, int b) const;
    /// Whether `from`, an end of the corner's edge, can merge into the other end, be that locked or not, and leave a
    /// sound surface.
    bool can_collapse(int c, int from) const;
    /// Does so; the other end keeps its place. Reads and writes nothing beyond the triangles around the two points.
    void collapse(int c, int from);
    /// Whether the edge can be turned to join the two opposite points.
    bool can_flip(int c) const;
    void flip(int c);

    /// Finds twins, fans and boundary anew from the corners.
    void connect();
    /// Drops removed points and triangles; the rest keep their order. Returns each old point's new number, or -1.
    buffer<int> compact();

    buffer<vec3f> points;
    buffer<int> corners;  ///< the point of each corner; -1 in removed triangles
    buffer<int> twin;     ///< the corner that runs the same edge the other way, or Open, Tangled
    buffer<int> start;    ///< a corner of each point, the first of the fan on the boundary; -1 for unused points
    buffer<unsigned char> flags;
    buffer<unsigned char> sharp;  ///< for each corner whether its edge is a crease; or empty: none are known
    buffer<unsigned char> mask;   ///< the bytes of the given one, which follow their points; or empty
    /// For each point the triangle that it lies on of the surface that it slides over, -1 where that isn't known yet;
    /// or empty. Points on creases have none.
    buffer<int> home;
    /// For each point the way that the surface faces there, 0 on creases; or empty.
    buffer<vec3f> facing;
    /// Any floats that belong to a point, `channels` for each. They take halfway values where points arise or merge.
    buffer<float> values;
    int channels = 0;
    /// Long steps end early once it is cancelled, and leave a sound mesh, though not what they were to make.
    const Job* job = &Job::Silent();
};

}  // namespace ml::csg
