/*
 * Changes the voxels of a shell in place along a cut. `label` sorts them by value into open and
 * outside, and the flood and bands of the cut labels refine that. `raise` then lifts what lies
 * behind the cut out of the range of the shell, and `blur` evens out the labelled zone.
 * `edge_of_rest` compares values with the upper offset, so it tells the two parts from each other
 * only after `raise`.
 */
#pragma once

#include <vtkImageData.h>

#include <cmath>
#include <vector>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/shells/cut_labels.h"
#include "VexelCAD/library/volume/near_surface.h"

namespace ml::voxel {

/// The part of a shell's volume that a cut changes, for voxels of type V.
template <class V>
class shell_cut {
public:
    // Keeps a reference to the grid and a bare pointer to the voxels, so both have to outlive this
    // object.
    shell_cut(const grid& g, V* voxels, float lower, float upper)
        : m_grid(g), m_voxels(voxels), m_lower(lower), m_upper(upper) {}

    void label(buffer<cut_label>& labels) const {
        alg::parallel_for(static_cast<long>(labels.size()), [&](long i) {
            const auto v = static_cast<real>(m_voxels[i]);
            // With an upper offset above 0 both bounds count: 0.2 and 2.2 take in 1.0 but not 3.0.
            // At exactly 0 the lower bound is ignored and everything up to 0 is in; below 0
            // nothing is.
            const bool in = m_upper > 0 ? m_lower <= v && v <= m_upper : m_upper == 0 && v <= 0;
            labels[i] = in ? cut_label::open : cut_label::outside;
        });
    }

    /// Raises what lies behind the cut above the upper offset, and what lies before it towards that.
    void raise(const buffer<cut_label>& labels, const block_search& search) {
        alg::parallel_for(
            1L * m_grid.size[1] * m_grid.size[2],
            [&](long row) {
                // Each search gets the result for the voxel before it as its guess. It starts anew
                // in every row, so the threads share nothing.
                int guess = -1;
                for (long i = row * m_grid.size[0]; i < (row + 1) * m_grid.size[0]; ++i) {
                    const cut_label l = labels[i];
                    const bool before = l == cut_label::near_side || l == cut_label::near_band;
                    const bool behind = l == cut_label::open || l == cut_label::far_side || l == cut_label::far_band;
                    if (!before && !behind) continue;
                    float distance2;
                    std::tie(guess, distance2) = search.nearest(m_grid.at(i), rtree::Anywhere, guess);
                    const double distance = std::sqrt(double{distance2});
                    // The maximum means that values only ever rise. With an upper offset of 2.2, a
                    // voxel of 1.0 at distance 0.5 becomes 2.7 behind the cut and 1.7 before it.
                    // At distance 2 before the cut the candidate is 0.2, and the voxel keeps its
                    // 1.0.
                    m_voxels[i] = std::max(m_voxels[i], value(double{m_upper} + (before ? -distance : distance)));
                }
            },
            4);
    }

    /// Replaces the voxels of the zone by the mean of the box around them.
    void blur(const buffer<cut_label>& labels, int radius) {
        // Rows first: a box then takes as many additions as it has rows.
        const long plane = 1L * m_grid.size[0] * m_grid.size[1];
        // All rows are summed, also those outside the zone, because the boxes of voxels in the
        // zone reach beyond it.
        m_rows.resize(labels.size());
        alg::parallel_for(
            1L * m_grid.size[1] * m_grid.size[2],
            [&](long row) {
                const V* const from = m_voxels + row * m_grid.size[0];
                double* const to = m_rows.data() + row * m_grid.size[0];
                for (int x = 0; x < m_grid.size[0]; ++x) {
                    double sum = 0;
                    for (int k = std::max(x - radius, 0); k <= std::min(x + radius, m_grid.size[0] - 1); ++k)
                        sum += static_cast<double>(from[k]);
                    to[x] = sum;
                }
            },
            16);
        // How many places of the box lie in the grid along one axis: place 0, radius 2 and size 10
        // give 3. The mean thus divides by the voxels that were really added.
        const auto count = [radius](int place, int size) {
            return std::min(place + radius, size - 1) - std::max(place - radius, 0) + 1;
        };
        // This pass reads only the sums in `m_rows`, so it can overwrite the voxels without one
        // mean entering another.
        alg::parallel_for(
            1L * m_grid.size[1] * m_grid.size[2],
            [&](long row) {
                const int y = static_cast<int>(row % m_grid.size[1]), z = static_cast<int>(row / m_grid.size[1]);
                const int high = count(y, m_grid.size[1]) * count(z, m_grid.size[2]);
                for (int x = 0; x < m_grid.size[0]; ++x) {
                    const long i = row * m_grid.size[0] + x;
                    if (!in_zone(labels[i])) continue;
                    double sum = 0;
                    for (int k = std::max(z - radius, 0); k <= std::min(z + radius, m_grid.size[2] - 1); ++k)
                        for (int j = std::max(y - radius, 0); j <= std::min(y + radius, m_grid.size[1] - 1); ++j)
                            sum += m_rows[x + m_grid.size[0] * j + plane * k];
                    m_voxels[i] = value(sum / (high * count(x, m_grid.size[0])));
                }
            },
            4);
    }

    /// From a voxel behind the cut, the first one in what was cut away that has a neighbour in what remains.
    long edge_of_rest(long start) const {
        // Searches breadth first through the six direct neighbours. Voxels are marked when they
        // are queued, so none is queued twice.
        std::vector<bool> seen(m_grid.count());
        std::vector<long> queue{start};
        seen[start] = true;
        const long steps[3]{1, m_grid.size[0], 1L * m_grid.size[0] * m_grid.size[1]};
        for (std::size_t head = 0; head < queue.size(); ++head) {
            const long voxel = queue[head];
            const long place[3]{voxel % steps[1], voxel % steps[2] / steps[1], voxel / steps[2]};
            // The six ways are -x, +x, -y, +y, -z and +z: way 3 gives axis 1 and step 1.
            for (int way = 0; way < 6; ++way) {
                const int axis = way / 2, step = way % 2 ? 1 : -1;
                if (place[axis] + step < 0 || place[axis] + step >= m_grid.size[axis]) continue;
                const long next = voxel + step * steps[axis];
                if (seen[next]) continue;
                // A value below the upper offset marks the neighbour as part of what remains, so
                // the search never enters it.
                if (m_upper > static_cast<real>(m_voxels[next])) return voxel;
                seen[next] = true;
                queue.push_back(next);
            }
        }
        // Nothing below the upper offset was met, so the start itself is the answer.
        return start;
    }

private:
    /// What values are compared in.
    using real = std::conditional_t<std::is_same_v<V, double>, double, float>;

    // Converting a number beyond the range of an integer type is undefined, hence the limits: for
    // a 16-bit signed type 40000 becomes 32767. Integer types also lose the fraction.
    static V value(double v) {
        if constexpr (std::is_integral_v<V>)
            return static_cast<V>(
                std::clamp(v, double{std::numeric_limits<V>::min()}, double{std::numeric_limits<V>::max()}));
        else
            return static_cast<V>(v);
    }

    const grid& m_grid;
    V* m_voxels;
    float m_lower, m_upper;
    // The sums of `blur` along x, one for each voxel, refilled by every call.
    buffer<double> m_rows;
};

}  // namespace ml::voxel
