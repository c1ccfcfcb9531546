#pragma once

#include <array>
#include <vector>

namespace phantom {

/// A planar curve from the midline backwards along one side of the head, with coordinates of its own.
class Curve {
public:
    struct Place {
        double along;  ///< from the midline, in mm
        double out;    ///< to the outside of the arch; negative inside
    };
    struct Spot {
        double x, y;    ///< x is never negative: sides are mirrored
        double tx, ty;  ///< unit tangent, to the back
    };

    explicit Curve(const std::vector<std::array<double, 2>>& through);

    Place At(double x, double y) const;  ///< x may have any sign
    Spot On(double along) const;

private:
    Place Nearest(double x, double y) const;

    std::vector<std::array<double, 2>> m_points;  ///< one every `kStep`
    std::vector<Place> m_table;
};

}  // namespace phantom
