#pragma once

#include <vtkSmartPointer.h>

#include <span>
#include <vector>

#include "VexelCAD/library/cut/mix_rows.h"
#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"
#include "foundation/Result.h"

class vtkPolyData;

namespace ml::csg {

/// The sides of a cut: where the value is at most the level, and where it is above. For a cut along a curve `below` is
/// the side to its left and `above` the one to its right, seen from outside.
enum class classification : unsigned char { none = 0, below = 1, above = 2, both = 11 };

constexpr classification other(classification side) {
    return side == classification::below ? classification::above : classification::below;
}

/// How a cut mesh is laid out: first what was taken over whole, from `split` on what is new.
struct cut_layout_partition {
    struct part {
        int split = 0, end = 0;
    };
    part cells, points;
};

}  // namespace ml::csg

namespace ml::vtk::poly {

struct cut_result {
    vtkSmartPointer<vtkPolyData> mesh;
    csg::cut_layout_partition layout;
};

/// Cuts a triangle mesh along the line where a value given for each point passes a level. Finds the line once and
/// then hands out either side, or both in one mesh. The sides share the points of the line. A point exactly on the
/// level belongs to the side below; the line runs through it and needs no new point there.
class scalar_cutter {
public:
    /// `scalars` has one value a point. The mesh must stay as it is as long as sides are taken.
    template <class T>
    Status build(vtkPolyData* mesh, std::span<const T> scalars, double level);

    /// With `both` the old points keep their ids. Points and cells carry all attributes when asked to.
    cut_result take(csg::classification side, bool withData) const;

    bool empty(csg::classification side) const;

private:
    struct piece {
        triangle_ids corners;  ///< new points follow the old ones
        int source;
        csg::classification side;
    };

    vtkPolyData* m_mesh = nullptr;
    buffer<csg::classification> m_sides;  ///< of each triangle; none for those that are cut
    std::vector<piece> m_pieces;
    std::vector<csg::mixed_point> m_fresh;
};

extern template Status scalar_cutter::build(vtkPolyData*, std::span<const float>, double);
extern template Status scalar_cutter::build(vtkPolyData*, std::span<const double>, double);

}  // namespace ml::vtk::poly
