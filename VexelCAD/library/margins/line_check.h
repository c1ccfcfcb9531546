#pragma once

#include <span>

#include "VexelCAD/library/margins/crest_ground.h"

namespace ml::crest {

/// How many millimetres of a closed line can't be the edge of a preparation.
struct line_faults {
    float backwards = 0;  ///< run against the way around the tooth
    float off_crest = 0;  ///< the longest piece without a crest beside it
};
line_faults check_line(std::span<const vec3f> line, const crest_ground& ground);

}  // namespace ml::crest
