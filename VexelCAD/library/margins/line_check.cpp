/*
 * Walks a closed line once around its centroid and measures the length that runs against its
 * overall direction, then the longest stretch without a crest within 0.3 mm.
 */
#include "VexelCAD/library/margins/line_check.h"

#include <algorithm>

namespace ml::crest {

line_faults check_line(std::span<const vec3f> line, const crest_ground& ground) {
    constexpr float Beside = 0.3f;
    line_faults faults;
    const std::size_t count = line.size();
    vec3f middle, axis;
    for (const vec3f& p : line) middle += p / static_cast<float>(count);
    // The sum is twice the enclosed area as a vector, so the line's own prevailing direction sets
    // the sign.
    for (std::size_t i = 0; i < count; ++i) axis += cross(line[i] - middle, line[(i + 1) % count] - middle);
    float off = 0;
    for (std::size_t i = 0; i < 2 * count; ++i) {  // twice, for a piece across the first point
        const vec3f &from = line[i % count], &to = line[(i + 1) % count];
        const float step = distance(from, to);
        if (i < count && dot(cross(from - middle, to - middle), axis) < 0) faults.backwards += step;
        off = ground.find(from, Beside) < 0 ? off + step : 0;
        faults.off_crest = std::max(faults.off_crest, off);
    }
    return faults;
}

}  // namespace ml::crest
