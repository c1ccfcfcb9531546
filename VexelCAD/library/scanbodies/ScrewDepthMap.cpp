/*
 * Casts one ray per pixel down the abutment's axis and stores each depth relative to the nearest
 * hit, so that a height can be had again from that hit's height and the pixel's depth.
 */
#include "VexelCAD/library/scanbodies/ScrewDepthMap.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

ScrewDepthMap::ScrewDepthMap(const ml::rtree::triangles& surface, const teeth::ToothPose& frame, double from)
    : m_depths(static_cast<std::size_t>(Size) * Size, ml::rtree::Anywhere) {
    constexpr double Around = 0.1;
    const ml::vec3d down = frame.Turn({0, 0, -1});
    ml::alg::parallel_for(
        Size,
        [&](long row) {
            for (int column = 0; column < Size; ++column) {
                const double x = Place(column), y = Place(static_cast<int>(row));
                if (std::hypot(x, y) > Diameter / 2 + Around) continue;
                if (const auto hit = surface.first_hit({frame({x, y, from}), down}))
                    m_depths[row * Size + column] = static_cast<float>(hit.t);
            }
        },
        1);
    // With hits at 2 and 3.5 from a start at 10, the highest place is at 8, the depths become 0
    // and 1.5, and `HeightAt` gives 8 and 6.5. Without a hit, all pixels become -1.
    const float nearest = std::ranges::min(m_depths);
    m_highest = from - nearest;
    for (float& depth : m_depths) depth = depth == ml::rtree::Anywhere ? -1 : depth - nearest;
}

std::optional<double> ScrewDepthMap::HeightAt(int column, int row) const {
    const float depth = m_depths[static_cast<std::size_t>(row) * Size + column];
    return depth < 0 ? std::nullopt : std::optional(m_highest - depth);
}
