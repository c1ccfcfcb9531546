/*
 * Turns clicks into a soft guide for a line: a closed spline through them, cut by the plane of one
 * section, gives the expected place and a width of tolerance. Leaving that place costs more the
 * narrower the width is. With fewer than three clicks the spline stays empty, and no section gets
 * a place.
 */
#include "VexelCAD/library/margins/click_guide.h"

#include <algorithm>
#include <limits>

#include "VexelCAD/library/margins/closed_curve.h"

namespace ml::crest {

click_guide::click_guide(std::span<const vec3f> clicks) : m_clicks(clicks.begin(), clicks.end()) {
    if (clicks.size() >= 3) m_curve = spline_through(clicks);
}

float click_guide::place::cost(const vec3f& at) const {
    constexpr float Weight = 0.3f, Most = 4;
    // Grows with the square of the distance and levels off at 0.3 * 4 = 1.2, from two widths
    // outwards, so that a strong edge far off can still win.
    return Weight * std::min(Most, distance2(at, middle) / width2);
}

std::optional<click_guide::place> click_guide::at(const vec3f& middle, const vec3f& along) const {
    constexpr float Aim = 0.35f, Bow = 0.12f, Farthest = 3;
    float least = Farthest * Farthest;
    std::optional<place> found;
    for (std::size_t i = 0; i < m_curve.size(); ++i) {
        const vec3f &p = m_curve[i], &q = m_curve[(i + 1) % m_curve.size()];
        const float a = dot(p - middle, along), b = dot(q - middle, along);
        if ((a < 0) == (b < 0)) continue;
        const vec3f cut = p + (q - p) * (a / (a - b));
        // The plane cuts a closed curve more than once; the nearest cut within 3 mm counts.
        if (distance2(cut, middle) >= least) continue;
        least = distance2(cut, middle);
        found = {cut, 0};
    }
    if (!found) return {};
    float click2 = std::numeric_limits<float>::max();
    for (const vec3f& click : m_clicks) click2 = std::min(click2, distance2(click, found->middle));
    // At a click the width is 0.35 mm; 2 mm from the nearest one it is 0.35 + 0.12 * 4 = 0.83 mm.
    const float width = Aim + Bow * click2;
    found->width2 = width * width;
    return found;
}

}  // namespace ml::crest
