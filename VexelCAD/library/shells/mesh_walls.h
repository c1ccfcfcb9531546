#pragma once

#include <span>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// Tells which steps between neighbouring voxels cross a mesh. A triangle through a voxel's centre blocks every step to
/// and from it, so nothing slips through where triangles meet.
class mesh_walls {
public:
    mesh_walls(const grid& g, std::span<const vec3f> points, std::span<const triangle_ids> triangles);

    /// Whether the way from a voxel to the next one along the axis is barred.
    bool blocked(long voxel, int axis) const { return m_bars[voxel] >> axis & 1; }

private:
    void add(const grid& g, const std::array<vec3d, 3>& corners, int axis);

    buffer<unsigned char> m_bars;
};

}  // namespace ml::voxel
