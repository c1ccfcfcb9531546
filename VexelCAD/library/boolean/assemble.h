#pragma once

#include <vtkPolyData.h>
#include <vtkSmartPointer.h>

#include <array>
#include <vector>

#include "VexelCAD/library/boolean/patches.h"

namespace ml::csg::exact {

/// Which part of a result comes from where: the boundaries of five ranges in its triangles and four in its points.
struct merged_layout_partition {
    /// 0, then the ends of: the first mesh's whole triangles, those made from its divided ones, the same for the
    /// second.
    std::array<int, 5> polygon_offsets{};
    /// 0, then the ends of: points of the first mesh, points of the second, new points.
    std::array<int, 4> point_offsets{};
};

/// One output of a boolean.
struct assembly {
    vtkSmartPointer<vtkPolyData> mesh;
    merged_layout_partition layout;
    /// For each point the vertex it was; for new points -1 - the node.
    buffer<int> origins;
    /// Common lines on the result, as directed edges between its points.
    std::vector<std::pair<int, int>> curve;
    bool closed = true;
};

/// How often a patch belongs to a result, negative when it looks the other way there. A patch counts more than once
/// only where a mesh overlaps itself; the result is closed then too.
int copies(const patches::patch& p, std::uint16_t code);

/// Puts the chosen patches together. `codes`: their results are put side by side in one mesh. `curves`: the mesh whose
/// pieces give the curve, or -1.
assembly assemble(const arrangement& divided, const patches& parts, const std::vector<std::uint16_t>& codes,
                  int curves);

}  // namespace ml::csg::exact
