#pragma once

#include <cstdint>
#include <vector>

#include "ai/head/Resample.h"

namespace ai {

enum class Tissue : std::uint8_t { None, UpperJaw, LowerJaw, UpperTeeth, LowerTeeth, Canal };
enum class Jaw { Upper, Lower };
enum class Side { Right, Left };

using Line = std::vector<ml::vec3d>;

/// A voxel counts as a tissue that is likelier than this.
inline constexpr int kSurely = 127;

/// How likely each class of a network is in each voxel. The first class, "nothing", isn't kept.
struct ClassMap {
    Grid grid;
    std::vector<std::vector<std::uint8_t>> likely;  ///< 0 to 255

    std::uint8_t At(int kind, std::size_t voxel) const { return likely[kind - 1][voxel]; }
};

struct TissueMap : ClassMap {
    std::uint8_t At(Tissue tissue, std::size_t voxel) const { return ClassMap::At(static_cast<int>(tissue), voxel); }
    /// Bone, teeth and canal of one jaw together.
    int OfJaw(Jaw jaw, std::size_t voxel) const;
};

}  // namespace ai
