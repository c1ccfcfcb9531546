#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// Calls found(x, y, z, distance, triangle) for every voxel nearer than `reach` to the surface, from several threads.
/// The grid is walked in tiles; those that the surface doesn't reach cost one question each. go_on(fraction) hears of
/// the progress and stops the walk with false; then this returns false.
template <class Found, class GoOn>
bool near_surface(const rtree::triangles& tree, const grid& g, float reach, Found&& found, GoOn&& go_on) {
    constexpr int Side = 8;
    const auto tiles = [&](int axis) { return (g.size[axis] + Side - 1) / Side; };
    const long nx = tiles(0), ny = tiles(1), count = nx * ny * tiles(2);
    std::atomic<long> done{0};
    std::atomic<bool> stopped{false};

    const auto walk = [&](long tile) {
        const std::array<long, 3> place{tile % nx, tile / nx % ny, tile / nx / ny};
        std::array<int, 3> low, high;
        for (int k = 0; k < 3; ++k) {
            low[k] = static_cast<int>(place[k]) * Side;
            high[k] = std::min(low[k] + Side, g.size[k]) - 1;
        }
        const vec3f first = g.at(low[0], low[1], low[2]), last = g.at(high[0], high[1], high[2]);
        const float far = (reach + distance(first, last) / 2) * 1.001f;
        if (!tree.closest((first + last) * 0.5f, far * far)) return;

        // Always on to a neighbour, there and back: its distance is at most one step more than the last one.
        const float reach2 = reach * reach,
                    step = static_cast<float>(std::max({g.spacing.x, g.spacing.y, g.spacing.z}));
        float limit2 = reach2;
        std::array<int, 3> at = low, way{1, 1, 1};
        for (;;) {
            const vec3f p = g.at(at[0], at[1], at[2]);
            rtree::closest_point nearest = tree.closest(p, limit2);
            if (!nearest && limit2 < reach2) nearest = tree.closest(p, reach2);
            limit2 = reach2;
            if (nearest) {
                const float d = std::sqrt(nearest.distance2);
                found(at[0], at[1], at[2], d, nearest.id);
                limit2 = std::min(reach2, (d + 1.001f * step) * (d + 1.001f * step));
            }
            int axis = 0;
            for (; axis < 3; ++axis) {
                const int next = at[axis] + way[axis];
                if (next >= low[axis] && next <= high[axis]) {
                    at[axis] = next;
                    break;
                }
                way[axis] = -way[axis];
            }
            if (axis == 3) return;
        }
    };
    alg::parallel_blocks(count, 16, [&](long begin, long end) {
        for (long tile = begin; tile < end && !stopped.load(std::memory_order_relaxed); ++tile) {
            walk(tile);
            if ((tile - begin) % 16 == 0 && !go_on(static_cast<double>(done.load(std::memory_order_relaxed)) / count))
                stopped = true;
            done.fetch_add(1, std::memory_order_relaxed);
        }
    });
    return !stopped;
}

}  // namespace ml::voxel
