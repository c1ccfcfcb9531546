#pragma once

#include <array>
#include <optional>

#include "VexelView/positioning/Sections.h"

namespace positioning {

/// The outline of the bone in a plane, and questions in that plane. Points are taken as their projections.
class BoneContour {
public:
    BoneContour() = default;
    BoneContour(Contour points, const Plane& plane);

    int size() const { return static_cast<int>(m_points.size()); }
    const Vec& operator[](int index) const { return m_points[index]; }

    bool IsInside(const Vec& point) const;
    /// The way along a unit vector to the nearest crossing from `least` to `most`.
    std::optional<double> Cast(const Vec& origin, const Vec& direction, double least, double most) const;

    struct Nearest {
        int segment = -1;  ///< from the point of that number to the next; -1 without any
        Vec point;
        double distance2 = std::numeric_limits<double>::max();
    };
    Nearest NearestTo(const Vec& point) const;

private:
    using Flat = std::array<double, 2>;
    Flat Flatten(const Vec& v) const { return {ml::dot(v, m_x), ml::dot(v, m_y)}; }

    Contour m_points;
    std::vector<Flat> m_flat;  // with the first one again at the end
    Vec m_x, m_y;
};

}  // namespace positioning
