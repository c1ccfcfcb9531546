#pragma once

#include <vtkSmartPointer.h>

#include <vector>

#include "VexelCAD/library/cut/mix_rows.h"
#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"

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

struct cut_result {
    vtkSmartPointer<vtkPolyData> mesh;
    cut_layout_partition layout;
    std::vector<int> ids;  ///< the new id of each old point, and of each made by the cut; -1 for those left out
};

/// A mesh whose crossed triangles are divided, so that every triangle lies on one side. The mesh itself is unchanged,
/// and has to stay so as long as sides are taken.
struct split_surface {
    struct piece {
        triangle_ids corners;  ///< new points follow the old ones
        int source;
        classification side;
    };
    vtkPolyData* mesh = nullptr;
    buffer<classification> sides;  ///< of each triangle; none for divided ones
    std::vector<piece> pieces;
    std::vector<mixed_point> fresh;

    bool empty(classification side) const;
    /// One side, or both in one mesh, in which the old points keep their ids. Points and cells carry all attributes
    /// when asked to.
    cut_result take(classification side, bool withData) const;
};

}  // namespace ml::csg
