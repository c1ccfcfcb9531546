#pragma once

#include <cmath>
#include <span>

#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/vec3.h"

namespace ml {

/// Whether all points lie within a kilometre. Others come from damaged files, and nothing can be computed with them.
inline bool have_valid_places(std::span<const vec3f> points) {
    constexpr float Farthest = 1e6f;
    return alg::parallel_reduce(
        static_cast<long>(points.size()), true,
        [&](long begin, long end, bool valid) {
            for (const vec3f& p : points.subspan(begin, end - begin))
                valid &= std::abs(p.x) < Farthest && std::abs(p.y) < Farthest && std::abs(p.z) < Farthest;
            return valid;
        },
        [](bool a, bool b) { return a && b; }, 4096);
}

}  // namespace ml
