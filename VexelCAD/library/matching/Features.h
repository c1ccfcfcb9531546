#pragma once

#include <array>
#include <vector>

#include "VexelCAD/library/matching/SurfaceMatch.h"

namespace ml::matching {

/// For each point the normals of the triangles around it, each as long as twice its area.
std::vector<vec3f> SumNormals(const Scan& scan);

/// Points spread evenly over a scan, with what is needed to compare scans.
struct Samples {
    std::vector<vec3f> Points, Normals;
    std::vector<char> Telling;  ///< not in the middle of a plane, which fits anywhere on another one

    /// One for each cell of a grid.
    Samples(const Scan& scan, float cell);
};

/// How the surface around a point is shaped, whichever way it is turned.
using Shape = std::array<float, 66>;
/// Of all samples, as far as `reach` and half of that.
std::vector<Shape> Shapes(const Samples& samples, float reach);

}  // namespace ml::matching
