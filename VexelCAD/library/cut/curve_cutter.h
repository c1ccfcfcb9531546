#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/cut/split_surface.h"
#include "VexelCAD/library/cut/surface_curve.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ml::vtk::poly {

/// Cuts a mesh along polylines that lie on it or near it. Each is laid on the surface, and the triangles that it
/// crosses are divided along it. What lies to the left of the curves, seen from outside, is `below`, all the rest
/// `above`, other pieces of the mesh too. Small loops of a curve, as a shaky hand draws them, are left out.
class curve_cutter {
public:
    struct options {
        csg::path_cost cost = csg::path_cost::length;
        /// Fail when a curve has the same side on its left and on its right, as one with open ends does.
        bool mustDivide = true;
    };

    /// A curve is closed when its last point repeats its first. Fails, besides for empty input, when a curve leaves the
    /// mesh, and with NoResult when it crosses itself or another one, or doesn't divide the mesh.
    Status build(xPolyData* mesh, const std::vector<std::span<const vec3f>>& curves, const options& how,
                 Job& job = Job::Silent());
    Status build(xPolyData* mesh, std::span<const vec3f> curve, Job& job = Job::Silent()) {
        return build(mesh, std::vector{curve}, {}, job);
    }

    bool empty(csg::classification side) const { return m_surface.empty(side); }
    csg::cut_result take(csg::classification side, bool withData) const { return m_surface.take(side, withData); }
    /// The curves as lines of edges of what take() gave for that side, which lies on their left; with `both` they run
    /// as they were drawn.
    topology::id_lists lines(const csg::cut_result& taken, csg::classification side) const;

private:
    friend class curve_divider;
    /// Whether a side of a piece lies on a curve, and how the curve runs there.
    enum class wall : unsigned char { none, along, against };

    csg::split_surface m_surface;
    std::vector<std::array<wall, 3>> m_walls;  ///< of each piece
};

}  // namespace ml::vtk::poly
