#pragma once

#include <vector>

#include "VexelView/positioning/Geometry.h"

namespace positioning {

/// The line through the middle of the teeth, as close points from one end of the arch to the other.
class DentalCurve {
public:
    explicit DentalCurve(const std::vector<ml::vec3f>& points);

    int size() const { return static_cast<int>(m_points.size()); }
    const Vec& operator[](int index) const { return m_points[index]; }
    Vec Center() const;
    int FindNearestPoint(const Vec& point) const;
    Vec TangentAt(int index) const;

private:
    std::vector<Vec> m_points;
};

}  // namespace positioning
