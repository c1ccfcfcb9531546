#pragma once

#include <array>

#include "VexelCAD/library/ml/buffer.h"
#include "foundation/Job.h"

namespace ml::voxel {

/// Finds the smoothest values on a grid of cubes: for each cube
///     sum over its six neighbours of (value - neighbour) + hold * value = pull.
/// Beyond the grid everything has the value `border`. Solves on ever coarser grids at once, so that its time follows
/// the number of cubes.
class smooth_field {
public:
    smooth_field(std::array<int, 3> size, float border);

    long count() const { return 1L * m_size[0] * m_size[1] * m_size[2]; }
    /// To be filled before solve(); all are 0 at first.
    buffer<float>& pull() { return m_pull; }
    buffer<float>& hold() { return m_hold; }
    const buffer<float>& values() const { return m_values; }

    /// Until the error is below `accuracy` of what it was without any value. False after a cancel.
    bool solve(float accuracy, Job& job);

private:
    void relax(int times);
    /// What is missing in each equation.
    double residual(buffer<float>& out) const;
    void cycle(const Job& job);

    std::array<int, 3> m_size;
    float m_border;
    buffer<float> m_values, m_pull, m_hold;
};

}  // namespace ml::voxel
