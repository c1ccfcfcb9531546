#pragma once

#include <array>
#include <functional>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

namespace ml::holes {

/// A surface that closes one rim: first the rim's points in order, then those inside. Its triangles are edited in
/// place.
class patch {
public:
    using triangle = std::array<int, 3>;

    /// The first `rim` points are the rim.
    patch(std::span<const vec3d> points, std::span<const triangle> triangles, int rim);

    const std::vector<vec3d>& points() const { return m_points; }
    std::vector<vec3d>& points() { return m_points; }
    int rim_size() const { return m_rim; }
    int triangle_count() const { return static_cast<int>(m_cells.size()); }
    triangle corners(int t) const { return {m_cells[t].v[0], m_cells[t].v[1], m_cells[t].v[2]}; }

    /// The wanted length of edges at each point. For points to come it is that of those around them, and grows with the
    /// distance up to `largest`.
    void set_scale(std::vector<double> scale, double largest) {
        m_scale = std::move(scale);
        m_largest = largest;
    }
    /// Divides triangles whose corners lie further from their middle than `size` times the wanted length, until there
    /// are `most`. False when cancelled.
    bool refine(double size, int most, Job& job);
    /// Turns edges until each triangle's circle is free of its neighbours' corners. `joinable`: whether two rim points
    /// may get an edge.
    void relax(Job& job);
    std::function<bool(int, int)> joinable = [](int, int) { return true; };
    /// The far corner of the triangle outside each side of the rim. With these no triangle is folded over the surface.
    std::vector<vec3d> beyond;

private:
    // Sides are numbered 4 * triangle + (0, 1, 2), from corner to next corner. Those of the rim have the twin -1.
    struct cell {
        int v[4];
        int twin[4];
    };
    static int next(int e) { return (e & 3) == 2 ? e - 2 : e + 1; }
    static int before(int e) { return (e & 3) == 0 ? e + 2 : e - 1; }
    int from(int e) const { return m_cells[e >> 2].v[e & 3]; }
    int& twin(int e) { return m_cells[e >> 2].twin[e & 3]; }
    int twin(int e) const { return m_cells[e >> 2].twin[e & 3]; }
    void link(int e, int f) {
        twin(e) = f;
        if (f >= 0) twin(f) = e;
    }
    bool joined(int e, int p) const;
    bool better_turned(int e) const;
    bool folded(int side, int tip) const;
    void turn(int e);
    void relax_stack(Job& job);

    std::vector<vec3d> m_points;
    std::vector<double> m_scale;
    double m_largest = 0;
    std::vector<cell> m_cells;
    std::vector<int> m_stack;
    int m_rim;
};

}  // namespace ml::holes
