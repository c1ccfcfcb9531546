/*
 * Spreads the marks of teeth through all connected voxels that are surely tooth, deepest first, so
 * that neighbours meet where the row is thin. Depths measures how far each voxel lies from the
 * rim, and GrowTeeth keeps one stack of waiting voxels for each depth.
 */
#include "ai/head/GrowTeeth.h"

#include <algorithm>

using namespace ai;

/// How many voxels deep each one lies in the row.
static std::vector<std::uint8_t> Depths(const Grid& grid, std::span<const std::uint8_t> likely) {
    std::vector<std::uint8_t> depths(likely.size());
    const std::array<std::size_t, 3> step{1, std::size_t(grid.size[0]), std::size_t(grid.size[0]) * grid.size[1]};
    const auto look = [&](std::size_t i, int way) {
        if (likely[i] <= kSurely) return;
        const auto voxel = grid.Voxel(i);
        // Capped so that least + 1 still fits a byte and the 256 stacks.
        int least = 254;
        for (int axis = 0; axis < 3; ++axis) {
            const bool rim = way < 0 ? voxel[axis] == 0 : voxel[axis] + 1 == grid.size[axis];
            least = std::min<int>(least, rim ? 0 : depths[way < 0 ? i - step[axis] : i + step[axis]]);
        }
        depths[i] = std::uint8_t(way < 0 ? least + 1 : std::min<int>(depths[i], least + 1));
    };
    // The first pass counts from the lower sides, the second from the upper ones, and the smaller
    // count stays: across a slab of five voxels 1 2 3 4 5 becomes 1 2 3 2 1. Each pass needs its
    // neighbours done before, hence the opposite orders.
    for (std::size_t i = 0; i < depths.size(); ++i) look(i, -1);
    for (std::size_t i = depths.size(); i-- > 0;) look(i, 1);
    return depths;
}

void ai::GrowTeeth(const Grid& grid, std::span<const std::uint8_t> likely, std::span<std::uint8_t> teeth) {
    const std::vector<std::uint8_t> depths = Depths(grid, likely);
    const std::array<std::size_t, 3> step{1, std::size_t(grid.size[0]), std::size_t(grid.size[0]) * grid.size[1]};
    std::vector<std::vector<std::uint32_t>> waiting(256);
    int deepest = 0;
    const auto wait = [&](std::size_t i) {
        waiting[depths[i]].push_back(std::uint32_t(i));
        deepest = std::max<int>(deepest, depths[i]);
    };
    for (std::size_t i = 0; i < teeth.size(); ++i)
        if (teeth[i]) wait(i);
    // Depth 0 is left out: marks on voxels that aren't surely tooth stay but don't spread.
    for (; deepest > 0; --deepest)
        while (!waiting[deepest].empty()) {
            const std::size_t i = waiting[deepest].back();
            waiting[deepest].pop_back();
            const int here = deepest;
            const auto voxel = grid.Voxel(i);
            for (int axis = 0; axis < 3; ++axis)
                for (const bool up : {false, true}) {
                    if (up ? voxel[axis] + 1 == grid.size[axis] : voxel[axis] == 0) continue;
                    const std::size_t next = up ? i + step[axis] : i - step[axis];
                    if (!depths[next] || teeth[next]) continue;
                    teeth[next] = teeth[i];
                    wait(next);
                }
            if (deepest > here) ++deepest;  // the loop goes on with what lies deeper
        }
}
