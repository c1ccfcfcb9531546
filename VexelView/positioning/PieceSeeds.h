#pragma once

#include <span>
#include <vector>

#include "VexelView/positioning/Site.h"

namespace positioning {

/// Points of a piece of teeth that surely belong to the root at the site, and others that surely don't. As many of
/// both; none when nothing lies beside the site.
struct PieceSeeds {
    std::vector<int> foregroundSeeds, backgroundSeeds;
};

/// `rayHitPoint`: where the root leaves the bone. `distal`: unless it is zero, only what lies there counts as beside.
PieceSeeds FindSeeds(std::span<const ml::vec3f> piece, const Site& site, const Vec& rayHitPoint, const Vec& distal);

}  // namespace positioning
