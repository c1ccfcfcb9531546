#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "VexelCAD/library/teeth/generic/CrownSurface.h"

namespace generic_teeth {

struct CrownMesh {
    std::vector<ml::vec3d> points;
    std::vector<std::array<std::int32_t, 3>> triangles;  ///< looking outwards
    std::vector<std::int32_t> neck;                      ///< the border in order; empty for pontics
};

/// Some 15,000 triangles of nearly equal size. Crowns end at the neck's line; pontics are closed.
CrownMesh MakeCrownMesh(const CrownForm& form, bool pontic);

}  // namespace generic_teeth
