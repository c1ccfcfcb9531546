/*
 * Keeps the dental curve as closely spaced points, so that the nearest point and the tangent can
 * be read off by index without interpolation.
 */
#include "VexelView/positioning/DentalCurve.h"

namespace positioning {

DentalCurve::DentalCurve(const std::vector<ml::vec3f>& points) {
    constexpr double Spacing = 0.25;
    for (const ml::vec3f& point : points) {
        const Vec to(point);
        if (!m_points.empty()) {
            const Vec from = m_points.back();
            const double length = ml::distance(from, to);
            if (!(length > 1e-6)) continue;
            // A gap of 1 gives 4 points between, 0.2 apart. Even spacing also keeps `Center` from
            // leaning towards densely drawn parts.
            const int pieces = static_cast<int>(std::min(length / Spacing, 1e4));
            for (int i = 1; i <= pieces; ++i) m_points.push_back(from + (to - from) * (i / (pieces + 1.0)));
        }
        m_points.push_back(to);
    }
}

Vec DentalCurve::Center() const {
    Vec sum;
    for (const Vec& p : m_points) sum += p;
    return sum / std::max<double>(size(), 1);
}

int DentalCurve::FindNearestPoint(const Vec& point) const {
    const auto nearest = std::ranges::min_element(m_points, {}, [&](const Vec& p) { return ml::distance2(p, point); });
    return static_cast<int>(nearest - m_points.begin());
}

// Spans up to four points each way to smooth out kinks; at the ends it becomes one-sided.
Vec DentalCurve::TangentAt(int index) const {
    return ml::normalized(m_points[std::min(index + 4, size() - 1)] - m_points[std::max(index - 4, 0)]);
}

}  // namespace positioning
