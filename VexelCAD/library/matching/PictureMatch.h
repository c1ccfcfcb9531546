#pragma once

#include <array>
#include <optional>
#include <span>

#include "VexelCAD/library/ml/vec3.h"

namespace ml::matching {

/// Where a photograph belongs so that it shows a surface as it is seen from there.
struct PictureMatch {
    std::array<double, 16> Move;  ///< turns, moves and scales the picture; row by row
    double Distance = 0;          ///< between the points as they are seen, on average, in mm
};

/// By points on a flat picture and the same ones on the surface. `front` leads out of the picture to whoever looks at
/// it, `view` is the direction in which the user sees the surface as the picture shows it. Four points or more tell
/// that direction better than he does. Nothing when the points of one side coincide.
std::optional<PictureMatch> MatchPicture(std::span<const vec3f> picture, const vec3d& front,
                                         std::span<const vec3f> surface, const vec3d& view);

}  // namespace ml::matching
