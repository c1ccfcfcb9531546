#pragma once

#include <span>

#include "VexelCAD/library/cut/split_surface.h"
#include "foundation/Result.h"

namespace ml::vtk::poly {

/// Cuts a triangle mesh along the line where a value given for each point passes a level. Finds the line once and
/// then hands out either side, or both in one mesh. A point exactly on the level belongs to the side below; the line
/// runs through it and needs no new point there.
class scalar_cutter {
public:
    /// `scalars` has one value a point. Fails when one that a triangle uses is undefined.
    template <class T>
    Status build(vtkPolyData* mesh, std::span<const T> scalars, double level);

    bool empty(csg::classification side) const { return m_surface.empty(side); }
    csg::cut_result take(csg::classification side, bool withData) const { return m_surface.take(side, withData); }

private:
    csg::split_surface m_surface;
};

extern template Status scalar_cutter::build(vtkPolyData*, std::span<const float>, double);
extern template Status scalar_cutter::build(vtkPolyData*, std::span<const double>, double);

}  // namespace ml::vtk::poly
