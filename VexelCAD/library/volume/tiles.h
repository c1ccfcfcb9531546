#pragma once

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/volume/grid.h"

namespace ml::voxel {

/// A grid cut into cubes of voxels, of which only some need memory.
struct tiles {
    static constexpr int Side = 8, Voxels = Side * Side * Side;
    /// What stands in for a tile whose voxels all lie on one side of what is looked for.
    static constexpr int Below = -1, Above = -2;

    explicit tiles(const std::array<int, 3>& size) : voxels(size) {
        for (int k = 0; k < 3; ++k) blocks[k] = (size[k] + Side - 1) / Side;
    }
    long count() const { return 1L * blocks[0] * blocks[1] * blocks[2]; }
    long place(int x, int y, int z) const { return x + blocks[0] * (y + 1L * blocks[1] * z); }
    /// The first voxel at a place.
    std::array<int, 3> corner(long place) const {
        return {Side * static_cast<int>(place % blocks[0]), Side * static_cast<int>(place / blocks[0] % blocks[1]),
                Side * static_cast<int>(place / blocks[0] / blocks[1])};
    }

    /// Every place gets a tile.
    void fill() {
        numbers.resize(count());
        places.resize(count());
        alg::parallel_for(count(), [&](long i) {
            numbers[i] = static_cast<int>(i);
            places[i] = i;
        });
    }

    std::array<int, 3> voxels;  ///< of the whole grid; the last tiles may reach beyond them
    std::array<int, 3> blocks{};
    buffer<int> numbers;  ///< the tile at each place, or Below or Above
    buffer<long> places;  ///< where each tile is
};

}  // namespace ml::voxel
