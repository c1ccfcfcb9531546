/*
 * Reads STL bytes into a list of triangles, writes such a list back and measures the box around
 * it. The format itself is left to StlTriangles and MakeStl; added here is the check that turns
 * away NaN and infinite coordinates, which would spoil the minimum and maximum in stlBoundingBox.
 */
#include "stllib/store/stl.h"

#include <cmath>
#include <limits>

namespace stllib {

static bool IsFinite(const StlTriangle& triangle) {
    for (const StlPoint& point : triangle)
        for (const float value : point)
            if (!std::isfinite(value)) return false;
    return true;
}

::Result<std::vector<StlTriangle>> readStl(const QByteArray& bytes) {
    const auto read = StlTriangles::Read({bytes.constData(), static_cast<std::size_t>(bytes.size())});
    if (!read) return tl::unexpected(read.error());
    std::vector<StlTriangle> triangles(read->Count());
    read->CopyTo(triangles.data());
    if (!std::all_of(triangles.begin(), triangles.end(), IsFinite))
        return Fail(Failure::Kind::BadFile, "the mesh holds numbers that aren't finite");
    return triangles;
}

QByteArray writeStl(const std::vector<StlTriangle>& triangles) {
    return MakeStl(triangles.size(), [&](std::size_t i) { return triangles[i]; });
}

QList<float> stlBoundingBox(const std::vector<StlTriangle>& triangles) {
    if (triangles.empty()) return {};
    constexpr float kMost = std::numeric_limits<float>::max();
    // Starts inside out, so the first point replaces both ends of each axis: a lone point (1, 2,
    // 3) gives {1, 1, 2, 2, 3, 3}.
    QList<float> box = {kMost, -kMost, kMost, -kMost, kMost, -kMost};
    for (const StlTriangle& triangle : triangles)
        for (const StlPoint& point : triangle)
            for (int axis = 0; axis < 3; ++axis) {
                const float value = point[static_cast<std::size_t>(axis)];
                box[2 * axis] = std::min(box[2 * axis], value);
                box[2 * axis + 1] = std::max(box[2 * axis + 1], value);
            }
    return box;
}

}  // namespace stllib
