#pragma once

#include <span>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// Which voxels lie inside a closed surface, as runs along x: its size follows the surface. Which way the triangles
/// face plays no part, and where two closed pieces overlap is outside.
class inside_rows {
public:
    inside_rows(const grid& g, std::span<const vec3f> points, std::span<const triangle_ids> triangles);

    /// Rows are numbered y + ny * z.
    long size() const { return static_cast<long>(m_offsets.size()) - 1; }
    /// Calls run(begin, end) for each run of x that lies inside.
    template <class Run>
    void visit(long row, Run&& run) const {
        for (int i = m_offsets[row]; i < m_offsets[row + 1]; i += 2) {
            const int end = i + 1 < m_offsets[row + 1] ? m_first[i + 1] : m_width;
            if (m_first[i] < end) run(m_first[i], end);
        }
    }

private:
    int m_width;
    buffer<int> m_offsets;
    buffer<int> m_first;  ///< for each crossing of a row the first voxel behind it, ascending
};

}  // namespace ml::voxel
