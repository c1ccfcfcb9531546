/*
 * Finds heights along a closed curve by searching its shadow on the plane z = 0: the constructor
 * indexes the flattened edges, and At takes the nearest one and interpolates between the stored
 * heights of its ends.
 */
#include "VexelCAD/library/curves/shape/CurveHeights.h"

using ml::vec3f;

CurveHeights::CurveHeights(std::span<const vec3f> curve) : m_curve(curve.begin(), curve.end()) {
    std::vector<vec3f> flat;
    std::vector<std::array<int, 2>> pieces;
    for (std::size_t i = 0; i < m_curve.size(); ++i) {
        flat.emplace_back(m_curve[i].x, m_curve[i].y, 0.f);
        // Edge i starts at point i, which At relies on to get from an edge back to its points. The
        // last edge returns to point 0.
        pieces.push_back({static_cast<int>(i), static_cast<int>((i + 1) % m_curve.size())});
    }
    m_tree = ml::rtree::segments(flat, pieces);
}

float CurveHeights::At(float x, float y) const {
    const auto nearest = m_tree.closest({x, y, 0});
    if (!nearest) return 0;
    const vec3f &a = m_curve[nearest.id], &b = m_curve[(nearest.id + 1) % m_curve.size()];
    const float whole = std::hypot(b.x - a.x, b.y - a.y);
    // Ends that coincide from above would divide by zero, so the first one's height is taken.
    // Otherwise, a quarter of the way from height 2 to 6 gives 3.
    const float part = whole > 0 ? std::hypot(nearest.point.x - a.x, nearest.point.y - a.y) / whole : 0;
    return a.z + part * (b.z - a.z);
}
