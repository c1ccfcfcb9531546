#pragma once

#include <array>
#include <cmath>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/viewTypes.h"

/// Where a view cuts the volume, and which way up it shows the cut.
struct ViewPlane {
    VolumePoint Origin;
    VolumeVector Normal{{0, 0, 1}};
    VolumeVector ViewUp{{0, 1, 0}};   ///< in the plane, towards the lower edge of the picture
    VolumeVector Tangent{{1, 0, 0}};  ///< in the plane, towards its right edge

    /// The plane that shows this type in the patient's own axes.
    static ViewPlane Standard(TImageType type, const VolumePoint& origin);
    void Rotate(double angle, const VolumeVector& axis);
    VolumePoint Project(const VolumePoint& p) const;
};

namespace views {

inline double Dot(const VolumeVector& a, const VolumeVector& b) {
    return a.v[0] * b.v[0] + a.v[1] * b.v[1] + a.v[2] * b.v[2];
}
inline VolumeVector Cross(const VolumeVector& a, const VolumeVector& b) {
    return {{a.v[1] * b.v[2] - a.v[2] * b.v[1], a.v[2] * b.v[0] - a.v[0] * b.v[2], a.v[0] * b.v[1] - a.v[1] * b.v[0]}};
}
inline double Length(const VolumeVector& a) {
    return std::sqrt(Dot(a, a));
}
/// The zero vector stays as it is.
inline VolumeVector Unit(const VolumeVector& a) {
    const double length = Length(a);
    return length > 0 ? a * (1 / length) : a;
}
/// Right-handed turn about an axis of any length.
VolumeVector Rotated(const VolumeVector& v, double angle, const VolumeVector& axis);

/// Sum of the absolute components of `extent` along a direction: how deep a box is that way.
inline double Depth(const std::array<double, 3>& extent, const VolumeVector& direction) {
    return std::abs(extent[0] * direction.v[0]) + std::abs(extent[1] * direction.v[1]) +
           std::abs(extent[2] * direction.v[2]);
}

}  // namespace views
