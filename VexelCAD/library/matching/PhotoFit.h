#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/triangle.h"
#include "foundation/Job.h"

namespace ml::matching {

/// Part of a photograph on a grid of pixels, and where it lies.
struct PhotoGrid {
    int columns = 0, rows = 0;
    std::vector<float> brightness;      ///< row by row, the lowest first
    std::vector<unsigned char> counts;  ///< 0 for pixels that show something else than the surface
    vec3d corner, right, up;            ///< the place of the first pixel, and unit vectors to the next ones
    double pixel = 0;                   ///< how wide one is, in mm
};

/// Fits a surface to a photograph that shows it, by the edges of both. It has to be near its place: at most some mm and
/// ten degrees away. Returns how it has to move, row by row: it is turned, moved and scaled. Nothing when the edges
/// don't fit better than before, or after a cancel.
std::optional<std::array<double, 16>> FitToPhoto(const PhotoGrid& photo, std::span<const vec3f> points,
                                                 std::span<const triangle_ids> triangles, Job& job = Job::Silent());

}  // namespace ml::matching
