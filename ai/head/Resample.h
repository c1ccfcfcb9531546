#pragma once

#include <vector>

#include "ai/head/Ct.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

namespace ai {

/// A grid of cubes. `origin` is the middle of the first one.
struct Grid {
    std::array<int, 3> size{};
    double spacing = 0;
    ml::vec3d origin;

    /// The cubes that fill the box.
    static Grid Over(const Box& box, double spacing);

    std::size_t Count() const { return std::size_t(size[0]) * size[1] * size[2]; }
    std::size_t At(int x, int y, int z) const { return (std::size_t(z) * size[1] + y) * size[0] + x; }
    std::array<int, 3> Voxel(std::size_t i) const {
        return {int(i % size[0]), int(i / size[0] % size[1]), int(i / size[0] / size[1])};
    }
    ml::vec3d Place(double x, double y, double z) const { return origin + ml::vec3d(x, y, z) * spacing; }
    ml::vec3d Place(std::size_t i) const {
        const auto [x, y, z] = Voxel(i);
        return Place(x, y, z);
    }
};

/// The CT on another grid: between its voxels it is interpolated, under larger ones averaged, outside it is air.
Result<std::vector<float>> Resample(const Ct& ct, const Grid& grid, Job& job);

}  // namespace ai
