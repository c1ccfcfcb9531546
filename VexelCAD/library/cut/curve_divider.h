#pragma once

#include "VexelCAD/library/cut/curve_cutter.h"

namespace ml::vtk::poly {

/// The steps of a cut along curves.
class curve_divider {
public:
    curve_divider(const csg::curve_ground& ground, std::vector<csg::surface_curve>& curves, curve_cutter& target)
        : m_ground(ground), m_curves(curves), m_target(target) {}

    /// Leaves out small loops and divides all crossed triangles.
    Status divide();
    /// Gives every triangle its side. False when a curve has the same one on both sides.
    bool classify(const topology::polygon_half_edges& neighbours);

private:
    using wall = curve_cutter::wall;
    struct segment {
        int curve, index;  ///< from this point of the curve to the next
    };
    /// A point on a triangle, or a piece of a curve through it.
    struct task {
        int polygon, first, second;  ///< ids; second is -1 for a point
        segment from;
    };
    struct crossing {
        segment first, second;
    };

    void number_points();
    /// Leaves out places between others on the same edge: where a curve wavers along it, it would lie on itself.
    void straighten();
    int id_of(const csg::surface_point& p) const;
    std::vector<task> collect() const;
    std::vector<crossing> split(const std::vector<task>& tasks);
    /// Removes the shorter way round between two meetings of a curve with itself. False when it isn't short.
    bool leave_out_loop(csg::surface_curve& curve, int first, int last, bool samePoint) const;
    bool leave_out_repetitions(csg::surface_curve& curve) const;
    /// Where a curve runs along an edge of the mesh, gives it the points that curves have on that stretch.
    void divide_stretches();

    const csg::curve_ground& m_ground;
    std::vector<csg::surface_curve>& m_curves;
    curve_cutter& m_target;
};

}  // namespace ml::vtk::poly
