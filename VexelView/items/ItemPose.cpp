/*
 * Keeps a body's position and two perpendicular unit vectors, and converts between its own
 * coordinates and those of the volume. From restores these rules for whatever it is given, and
 * Turn goes through it too, so rounding doesn't add up over many turns.
 */
#include "VexelView/items/ItemPose.h"

#include "VexelView/views/ViewPlane.h"

using namespace views;

/// Leaves vectors that have length 1 already as they are, to the last bit: a saved pose comes back equal.
static VolumeVector ExactUnit(const VolumeVector& v) {
    return std::abs(Length(v) - 1) < 1e-15 ? v : Unit(v);
}

ItemPose ItemPose::From(const VolumePoint& position, const VolumeVector& axis, const VolumeVector& up) {
    ItemPose pose;
    pose.Position = position;
    // An axis of no length leaves the default, z.
    if (Length(axis) > 1e-9) pose.Axis = ExactUnit(axis);
    const auto across = [&](const VolumeVector& v) {
        const double along = Dot(v, pose.Axis);
        // Subtracting a tiny remainder could change the last bits of a vector that is
        // perpendicular already.
        return std::abs(along) < 1e-15 ? v : v - pose.Axis * along;
    };
    VolumeVector side = across(up);
    // The axis can't be parallel to both x and y, so one of them fits. With the axis along x and
    // no `up`, x leaves nothing and y is taken.
    for (const VolumeVector& other : {VolumeVector{{1, 0, 0}}, VolumeVector{{0, 1, 0}}}) {
        if (Length(side) < 1e-6) side = across(other);
    }
    pose.Up = ExactUnit(side);
    return pose;
}

VolumeVector ItemPose::Third() const {
    return Cross(Axis, Up);
}

void ItemPose::Turn(double radians, const VolumeVector& about, const VolumePoint& centre) {
    if (Length(about) < 1e-9) return;
    *this = From(centre + Rotated(Position - centre, radians, about), Rotated(Axis, radians, about),
                 Rotated(Up, radians, about));
}

VolumeVector ItemPose::ToVolume(const VolumeVector& local) const {
    return Up * local.v[0] + Third() * local.v[1] + Axis * local.v[2];
}

// The inverse of ToVolume. Dot products are enough because the three vectors are perpendicular and
// have length 1.
VolumeVector ItemPose::ToLocal(const VolumeVector& inVolume) const {
    return {{Dot(inVolume, Up), Dot(inVolume, Third()), Dot(inVolume, Axis)}};
}

void ItemPose::GetMatrix(double scale, double* matrix) const {
    const VolumeVector third = Third();
    for (int row = 0; row < 3; ++row) {
        // The columns are where the body's x, y and z go. The scale applies to them only, as the
        // position is in volume coordinates already.
        matrix[4 * row] = Up.v[row] * scale;
        matrix[4 * row + 1] = third.v[row] * scale;
        matrix[4 * row + 2] = Axis.v[row] * scale;
        matrix[4 * row + 3] = Position.v[row];
        matrix[12 + row] = 0;
    }
    matrix[15] = 1;
}
