/*
 * Turns a scan's surface into a picture of heights for a network, and leads pixels of that picture
 * back into space. Scatter covers the triangles with points, the constructor drops these into
 * pixels, and Input and Place read the heights kept there. The axes worked out from the pose serve
 * both ways.
 */
#include "ai/scans/HeightMap.h"

#include <algorithm>
#include <cmath>

namespace ai {

HeightMap::HeightMap(std::span<const ml::vec3f> points, const ScanPose& pose)
    : m_up(ml::normalized(pose.up)), m_heights(std::size_t(kSide) * kSide, kNothing) {
    // The part of `front` at right angles to `up`, turned round, so that rows grow away from the
    // lips. `front` may lean, but must not run along `up`, or nothing is left to normalize.
    m_back = ml::normalized(m_up * ml::dot(pose.front, m_up) - pose.front);
    m_right = ml::cross(m_up, m_back);
    double left = 1e9, right = -1e9, top = 1e9;
    for (const ml::vec3f& p : points) {
        const double x = ml::dot(ml::vec3d(p), m_right);
        left = std::min(left, x), right = std::max(right, x), top = std::min(top, ml::dot(ml::vec3d(p), m_back));
    }
    constexpr int margin = 12;  // pixels before the lips
    // Centred from side to side: 224 pixels of .35 mm span 78.4 mm, 39.2 on either side. Points
    // beyond the picture are dropped below.
    m_left = (left + right) / 2 - kSide / 2 * kPixel;
    m_top = top - margin * kPixel;
    for (const ml::vec3f& p : points) {
        const int column = int(std::floor((ml::dot(ml::vec3d(p), m_right) - m_left) / kPixel)),
                  row = int(std::floor((ml::dot(ml::vec3d(p), m_back) - m_top) / kPixel));
        if (column < 0 || row < 0 || column >= kSide || row >= kSide) continue;
        float& height = m_heights[At(column, row)];
        height = std::max(height, float(ml::dot(ml::vec3d(p), m_up)));
    }
}

Tensor HeightMap::Input() const {
    double sum = 0, count = 0;
    for (const float height : m_heights)
        if (height > kNothing) sum += height, ++count;
    // Taken off so that the scan's place along `up` doesn't matter. The 1 keeps an empty map from
    // dividing by zero.
    const auto mean = float(sum / std::max(1., count));
    Tensor input{{1, 2, kSide, kSide}, std::vector<float>(2 * m_heights.size())};
    for (std::size_t i = 0; i < m_heights.size(); ++i)
        if (m_heights[i] > kNothing)
            input.values[i] = 1, input.values[m_heights.size() + i] = (m_heights[i] - mean) / 10;
    return input;
}

ml::vec3d HeightMap::Place(int column, int row) const {
    return m_right * (m_left + (column + .5) * kPixel) + m_back * (m_top + (row + .5) * kPixel) +
           m_up * m_heights[At(column, row)];
}

std::vector<ml::vec3f> Scatter(const Scan& scan) {
    constexpr float apart = .25f;  // mm
    std::vector<ml::vec3f> points;
    for (const auto& [a, b, c] : scan.triangles) {
        const ml::vec3f &p = scan.points[a], u = scan.points[b] - p, v = scan.points[c] - p;
        const float longest = std::max({ml::length(u), ml::length(v), ml::length(u - v)});
        // A longest edge of 1 mm gives 5 steps and 5 + 4 + 3 + 2 + 1 = 15 points. Beyond 100 mm
        // the cap lets them lie farther apart.
        const int steps = std::clamp(int(longest / apart) + 1, 1, 400);
        for (int i = 0; i < steps; ++i)
            for (int k = 0; i + k < steps; ++k)
                points.push_back(p + u * ((float(i) + .33f) / float(steps)) + v * ((float(k) + .33f) / float(steps)));
    }
    return points;
}

}  // namespace ai
