/*
 * Parts marked voxels into clumps by flooding from each one that a scan still finds marked. A
 * voxel is unmarked when it is taken, so it belongs to one clump only and the scan doesn't start
 * there again.
 */
#include "ai/head/Clumps.h"

#include <algorithm>
#include <utility>

namespace ai {

static Clump TakeClump(const Grid& grid, std::vector<std::uint8_t>& inside, std::uint32_t seed) {
    Clump clump{{seed}, {}};
    inside[seed] = 0;
    std::array<int, 3> lo = grid.Voxel(seed), hi = lo;
    const std::array<std::uint32_t, 3> step{1, std::uint32_t(grid.size[0]), std::uint32_t(grid.size[0]) * grid.size[1]};
    // The list is its own queue: it grows while it is walked, so its size is read anew each time.
    for (std::size_t n = 0; n < clump.voxels.size(); ++n) {
        const std::uint32_t at = clump.voxels[n];
        const std::array<int, 3> voxel = grid.Voxel(at);
        for (int axis = 0; axis < 3; ++axis) {
            lo[axis] = std::min(lo[axis], voxel[axis]);
            hi[axis] = std::max(hi[axis], voxel[axis]);
            // The edge is tested first, because one step beyond it in memory is a voxel of another
            // row or layer, or none.
            if (voxel[axis] > 0 && std::exchange(inside[at - step[axis]], 0)) clump.voxels.push_back(at - step[axis]);
            if (voxel[axis] + 1 < grid.size[axis] && std::exchange(inside[at + step[axis]], 0))
                clump.voxels.push_back(at + step[axis]);
        }
    }
    clump.bounds = {grid.Place(lo[0], lo[1], lo[2]), grid.Place(hi[0], hi[1], hi[2])};
    return clump;
}

std::vector<Clump> TakeClumps(const Grid& grid, std::vector<std::uint8_t>& inside) {
    std::vector<Clump> clumps;
    for (std::size_t i = 0; i < inside.size(); ++i)
        if (inside[i]) clumps.push_back(TakeClump(grid, inside, std::uint32_t(i)));
    std::ranges::stable_sort(clumps, std::greater(), [](const Clump& clump) { return clump.voxels.size(); });
    return clumps;
}

}  // namespace ai
