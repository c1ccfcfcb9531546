/*
 * Labels the voxels of a shell by how they lie to a cut. `flood` spreads from a start voxel and
 * marks both sides of the walls it meets, `mark_bands` widens these sides, and `grow_smoothed`
 * turns the whole changed zone, grown by one voxel, into a single label. They share one label
 * buffer and each builds on the labels left by the one before. `grow_smoothed` comes last, since
 * it overwrites the labels that tell the sides apart.
 */
#include "VexelCAD/library/shells/cut_labels.h"

#include <algorithm>
#include <vector>

#include "VexelCAD/library/ml/parallel.h"

namespace ml::voxel {
namespace {

/// Calls f(first, last) for the rows of voxels along x, from many threads.
template <class F>
void each_row(const grid& g, F&& f) {
    alg::parallel_for(
        1L * g.size[1] * g.size[2],
        [&](long row) { f(static_cast<int>(row % g.size[1]), static_cast<int>(row / g.size[1])); }, 16);
}

}  // namespace

// Spreads in waves, with `front` as the current wave and `next` as the following one. A cancelled
// run returns nothing but leaves the labels set so far.
std::optional<long> flood(const grid& g, const mesh_walls& walls, long start, buffer<cut_label>& labels, Job& job) {
    std::optional<long> behind;
    std::vector<long> front{start}, next;
    labels[start] = cut_label::reached;
    const long steps[3]{1, g.size[0], 1L * g.size[0] * g.size[1]};
    while (!front.empty()) {
        if (job.IsCancelled()) return {};
        for (const long voxel : front) {
            // For a grid of 10 by 10 by 10, voxel 347 gives the place 7, 4, 3.
            const long place[3]{voxel % g.size[0], voxel / g.size[0] % g.size[1], voxel / steps[2]};
            const auto go = [&](long to, bool wall) {
                // A voxel is labelled once it is met, so it enters a wave only once. One marked as
                // far side is no longer open and is not entered by another way round.
                if (labels[to] != cut_label::open) return;
                labels[to] = wall ? cut_label::far_side : cut_label::reached;
                if (wall) {
                    behind = to;
                    labels[voxel] = cut_label::near_side;
                } else {
                    next.push_back(to);
                }
            };
            for (int axis = 0; axis < 3; ++axis) {
                // A wall is stored at the lower voxel of a step, so a step back asks the voxel it
                // leads to and a step forward the one it leaves.
                if (place[axis] > 0) go(voxel - steps[axis], walls.blocked(voxel - steps[axis], axis));
                if (place[axis] + 1 < g.size[axis]) go(voxel + steps[axis], walls.blocked(voxel, axis));
            }
        }
        front.swap(next);
        next.clear();
    }
    return behind;
}

void mark_bands(const grid& g, int radius, buffer<cut_label>& labels) {
    // A voxel belongs to a band when a side lies in the box around it: looked for along one axis after the other.
    constexpr unsigned char Near = 1, Far = 2;
    // Each pass reads `sides` and writes only `wider`, so the threads don't see each other's
    // results. The two bits carry both sides through the same passes.
    buffer<unsigned char> sides(labels.size()), wider(labels.size());
    alg::parallel_for(static_cast<long>(labels.size()), [&](long i) {
        sides[i] = labels[i] == cut_label::near_side ? Near : labels[i] == cut_label::far_side ? Far : 0;
    });
    const long steps[3]{1, g.size[0], 1L * g.size[0] * g.size[1]};
    for (int axis = 0; axis < 3; ++axis) {
        each_row(g, [&](int y, int z) {
            const long row = g.index(0, y, z);
            for (int x = 0; x < g.size[0]; ++x) {
                const int place = axis == 0 ? x : axis == 1 ? y : z;
                // Offsets cut off at the grid's border: place 1, radius 3 and size 10 give -1 to
                // 3.
                const int first = std::max(place - radius, 0) - place;
                const int last = std::min(place + radius, g.size[axis] - 1) - place;
                unsigned char found = 0;
                for (int k = first; k <= last; ++k) found |= sides[row + x + k * steps[axis]];
                wider[row + x] = found;
            }
        });
        sides.swap(wider);
    }
    alg::parallel_for(static_cast<long>(labels.size()), [&](long i) {
        if (labels[i] == cut_label::reached && sides[i] & Near) labels[i] = cut_label::near_band;
        if (labels[i] == cut_label::open && sides[i] & Far) labels[i] = cut_label::far_band;
    });
}

void grow_smoothed(const grid& g, buffer<cut_label>& labels) {
    buffer<unsigned char> zone(labels.size()), wider(labels.size());
    alg::parallel_for(static_cast<long>(labels.size()), [&](long i) { zone[i] = in_zone(labels[i]); });
    const long steps[3]{1, g.size[0], 1L * g.size[0] * g.size[1]};
    // Each pass widens the result of the one before, so after three the diagonal neighbours are in
    // the zone too.
    for (int axis = 0; axis < 3; ++axis) {
        each_row(g, [&](int y, int z) {
            const long row = g.index(0, y, z);
            if (axis == 0) {
                for (int x = 0; x < g.size[0]; ++x)
                    wider[row + x] =
                        zone[row + x] | (x > 0 && zone[row + x - 1]) | (x + 1 < g.size[0] && zone[row + x + 1]);
                return;
            }
            const int place = axis == 1 ? y : z;
            // At the border the offset is 0, and the voxel is combined with itself instead of one
            // beyond the grid.
            const long before = place > 0 ? -steps[axis] : 0, after = place + 1 < g.size[axis] ? steps[axis] : 0;
            for (long i = row; i < row + g.size[0]; ++i) wider[i] = zone[i] | zone[i + before] | zone[i + after];
        });
        zone.swap(wider);
    }
    alg::parallel_for(static_cast<long>(labels.size()), [&](long i) {
        if (zone[i]) labels[i] = cut_label::smoothed;
    });
}

}  // namespace ml::voxel
