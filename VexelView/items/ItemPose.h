#pragma once

#include "VexelView/core/Coordinates.h"

/// Where a body of the plan stands. The axis runs along its length, for implants and pins out of the bone; `Up` tells
/// how it is turned about it. Both have length 1 and are perpendicular.
struct ItemPose {
    VolumePoint Position;
    VolumeVector Axis{{0, 0, 1}};
    VolumeVector Up{{1, 0, 0}};

    /// Accepts vectors of any length; what is missing or parallel is replaced by something that fits.
    static ItemPose From(const VolumePoint& position, const VolumeVector& axis, const VolumeVector& up);
    VolumeVector Third() const;  ///< Axis x Up

    /// Right-handed, about an axis of any length through `centre`.
    void Turn(double radians, const VolumeVector& about, const VolumePoint& centre);

    VolumeVector ToVolume(const VolumeVector& local) const;  ///< from (up, third, axis)
    VolumeVector ToLocal(const VolumeVector& inVolume) const;
    /// The body's own frame in volume coordinates, as 16 numbers row by row.
    void GetMatrix(double scale, double* matrix) const;

    friend bool operator==(const ItemPose&, const ItemPose&) = default;
};
