/*
 * Supplies the standard planes and turns or projects with them. The three axes are perpendicular
 * and of length one; Rotate keeps them so by turning all three alike, and leaves Origin in place.
 */
#include "VexelView/views/ViewPlane.h"

using namespace views;

ViewPlane ViewPlane::Standard(TImageType type, const VolumePoint& origin) {
    switch (type) {
        case TImageType::Axial:
            return {origin, {{0, 0, 1}}, {{0, 1, 0}}, {{1, 0, 0}}};
        case TImageType::Coronal:
        case TImageType::CrossSection:
            return {origin, {{0, 1, 0}}, {{0, 0, -1}}, {{1, 0, 0}}};
        case TImageType::Sagittal:
            return {origin, {{1, 0, 0}}, {{0, 0, -1}}, {{0, -1, 0}}};
        default:
            return {origin, {{1, 0, 0}}, {{0, 0, 1}}, {{0, 1, 0}}};
    }
}

void ViewPlane::Rotate(double angle, const VolumeVector& axis) {
    Normal = Rotated(Normal, angle, axis);
    ViewUp = Rotated(ViewUp, angle, axis);
    Tangent = Rotated(Tangent, angle, axis);
}

VolumePoint ViewPlane::Project(const VolumePoint& p) const {
    // Needs a Normal of length one. With Normal (0, 0, 1) and Origin at z = 10, a point at z = 14
    // lands at z = 10.
    return p - Normal * Dot(p - Origin, Normal);
}

VolumeVector views::Rotated(const VolumeVector& v, double angle, const VolumeVector& axis) {
    const VolumeVector k = Unit(axis);
    const double c = std::cos(angle), s = std::sin(angle);
    // Rodrigues' formula: x turned by a quarter about z gives y.
    return v * c + Cross(k, v) * s + k * (Dot(k, v) * (1 - c));
}

const char* GetStringFromFilterMode(TFilterMode mode) {
    static constexpr const char* names[] = {"MPR",    "MIP",  "RAY",  "MIN",  "SCT", "CAP",
                                            "CAPMIP", "TMP1", "TMP2", "TMP3", "TMP4"};
    // The mode is the index, so the names must keep the order of the enum's values.
    return names[static_cast<int>(mode)];
}
