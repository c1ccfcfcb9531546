#pragma once

#include <cstdint>

#include "testing/phantom/truth.h"

namespace phantom {

struct Grid {
    std::array<int, 3> size{400, 400, 320};
    Point spacing{0.3, 0.3, 0.3};
    Point centre{0, 42, 2};  ///< middle of the volume
    double tilt = 0;         ///< gantry tilt in degrees: slices lean, the table still moves along z

    /// Centre of a voxel, which needn't be a whole one.
    Point At(double i, double j, double k) const;
};

struct Scanner {
    double noise = 0;     ///< standard deviation in Hounsfield units
    bool streaks = true;  ///< from metal, if there is any
};

/// Labels besides the FDI numbers.
enum Label : std::uint8_t { None = 0, LowerBone = 1, UpperBone = 2, Canal = 3, Sinus = 4, Metal = 5, Gingiva = 6 };

struct Volume {
    Grid grid;
    std::vector<std::int16_t> voxels;  ///< x runs fastest, then y, then z

    std::int16_t At(int i, int j, int k) const {
        return voxels[(static_cast<std::size_t>(k) * grid.size[1] + j) * grid.size[0] + i];
    }
};

}  // namespace phantom
