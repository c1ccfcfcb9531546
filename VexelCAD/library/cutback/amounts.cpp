/*
 * Works out how deep to cut at a place on a crown's outside. The constructor measures, once for
 * each point, how far it lies along the surface from the border and from the custom area, and
 * takes over the painted keep values. At() mixes these distances for a place within a triangle,
 * and Amount() turns the mix into a depth. Since distances are mixed and not depths, a steep ramp
 * stays steep inside large triangles.
 */
#include "VexelCAD/library/cutback/amounts.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/deform/ComputeDistanceField.h"

namespace crowns {

using ml::vec3f;

namespace {

/// From the border. Voxels round its end off, so that comes a little before the quarter after the millimetre.
constexpr float Start = 0.25f, Ramp = 0.92f;
constexpr float Fade = 2;                  // out of areas with an amount of their own
constexpr float Rim = 0.25f, Step = 0.2f;  // around areas that stay: a wall, as steep as voxels can show it
// Farther than any ramp reaches (0.25 + 0.92 = 1.17 from the border, 2 out of custom areas), so
// the search can stop here without changing an amount.
constexpr float Far = 3;

/// An even way from 0 to 1, a little steeper in the middle.
float Ease(float part) {
    // With this shape 0, 0.5 and 1 map to themselves, and 0.75 gives x = 0.5 and a result of
    // 0.825.
    constexpr float Shape = -0.3f;
    const float x = 2 * std::clamp(part, 0.f, 1.f) - 1;
    return 0.5f + 0.5f * (x - Shape * x) / (Shape - 2 * Shape * std::abs(x) + 1);
}

// Values below 0 are inside a painted area. The index is the point id, so the list must follow the
// order of the points.
std::vector<long long> Within(const std::vector<float>& area) {
    std::vector<long long> ids;
    for (std::size_t i = 0; i < area.size(); ++i)
        if (area[i] < 0) ids.push_back(static_cast<long long>(i));
    return ids;
}

}  // namespace

amounts::amounts(xPolyData* outside, const loop& border, const TCrownShrinkParams& params, const ShrinkAreas& areas)
    : m_cut(params.Shrink), m_own(params.CustomShrink), m_ways(outside->GetNumberOfPoints(), {Far, Far, Far}) {
    const auto measure = [&](const std::vector<long long>& seeds, float ways::*way) {
        if (seeds.empty()) return false;
        std::vector<float> found;
        xMeshLibrary::ComputeDistanceFieldFromPoints(outside, seeds, found, Far);
        for (std::size_t i = 0; i < found.size(); ++i) m_ways[i].*way = found[i];
        return true;
    };
    // Without a border all points stay at Far, and the whole amount is taken everywhere.
    measure({border.begin(), border.end()}, &ways::border);
    for (std::size_t i = 0; i < areas.keep.size(); ++i) m_ways[i].keep = areas.keep[i];
    m_keep = !areas.keep.empty();
    m_custom = measure(Within(areas.custom), &ways::custom);
}

float amounts::Amount(const ways& from) const {
    const float whole = std::clamp((from.border - Start) / Ramp, 0.f, 1.f);
    float cut = Ease(whole) * m_cut;
    if (m_custom) {
        const float own = std::max(0.f, 1 - from.custom / Fade);
        // A deeper own amount fades until it meets the common one: with 1.2 against 0.8, 1 mm
        // outside the area gives 0.6, so 0.8 holds. A smaller one rises evenly: 0.3 against 0.8
        // gives 0.55 there.
        cut = m_own > m_cut ? std::max(cut, (1 - whole) * cut + whole * own * m_own)
                            : std::min(cut, m_cut - (m_cut - m_own) * own);
    }
    // Comes last, so that painted areas win over both amounts: nothing is cut up to 0.15 from
    // them, and from 0.35 on this limit no longer binds.
    if (m_keep) cut = std::min(cut, Most() * std::clamp((from.keep - Rim) / Step + 0.5f, 0.f, 1.f));
    return cut;
}

float amounts::At(const sheet& outside, const ml::triangle_ids& t, const vec3f& p) const {
    const vec3f &a = outside.points[t[0]], &b = outside.points[t[1]], &c = outside.points[t[2]];
    float parts[3]{length(cross(b - p, c - p)), length(cross(c - p, a - p)), length(cross(a - p, b - p))};
    const float all = parts[0] + parts[1] + parts[2];
    // A triangle without area has no shares to give, so its first corner counts alone.
    if (!(all > 0)) parts[0] = 1;
    ways from{};
    for (int k = 0; k < 3; ++k) {
        const float part = parts[k] / (all > 0 ? all : 1);
        const ways corner = t[k] < static_cast<long long>(m_ways.size()) ? m_ways[t[k]] : ways{0, Far, Far};
        from.border += part * corner.border;
        from.keep += part * corner.keep;
        from.custom += part * corner.custom;
    }
    return Amount(from);
}

}  // namespace crowns
