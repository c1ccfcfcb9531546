#pragma once

#include <span>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/triangle.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// Which voxels lie inside a closed surface, as runs along x: its size follows the surface. Bodies that overlap count
/// as one. Where triangles don't agree on which side is out, their direction plays no part, and places that an even
/// number of bodies share are outside.
class inside_rows {
public:
    inside_rows(const grid& g, std::span<const vec3f> points, std::span<const triangle_ids> triangles);

    /// Rows are numbered y + ny * z.
    long size() const { return static_cast<long>(m_offsets.size()) - 1; }
    /// Calls run(begin, end) for each run of x that lies inside.
    template <class Run>
    void visit(long row, Run&& run) const {
        int depth = 0, begin = 0;  // in how many bodies
        for (int i = m_offsets[row]; i < m_offsets[row + 1]; ++i) {
            const int x = m_crossings[i] >> 1, before = depth;
            depth = m_oriented ? depth + (m_crossings[i] & 1 ? 1 : -1) : 1 - depth;
            if (before == 0)
                begin = x;
            else if (depth == 0 && begin < x)
                run(begin, x);
        }
        if (depth != 0 && begin < m_width) run(begin, m_width);
    }

private:
    int m_width;
    bool m_oriented;
    buffer<int> m_offsets;
    buffer<int> m_crossings;  ///< of each row, ascending: twice the first voxel behind it, and the triangle's direction
};

}  // namespace ml::voxel
