/*
 * Finds the letters around a slice picture. Most types go by the plane's axes alone; a
 * cross-section asks TowardsCheek for the way out of the dental arch at its origin. That direction
 * is zero when no usable arch exists.
 */
#include "VexelView/views/ViewLetters.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/views/picture/SideLetters.h"
#include "VexelView/scene/TObject3D.h"

using namespace views;

VolumeVector TowardsEye(const ViewPlane& plane) {
    return Unit(Cross(plane.ViewUp, plane.Tangent));
}

VolumeVector TowardsCheek(const TObject3D* curve, const VolumePoint& place) {
    if (!curve || curve->GetSubType() != _CPR_DENTAL_OBJECT || curve->GetPointCount() < 3) return {};
    const std::vector<VolumePoint>& points = curve->Points();
    const auto level = [](VolumeVector v) { return VolumeVector{{v.v[0], v.v[1], 0}}; };
    // The tongue lies where the arch bends to, however the patient lies in the images.
    double bend = 0, nearest = HUGE_VAL;
    VolumeVector along;
    for (std::size_t i = 1; i < points.size(); ++i) {
        const VolumeVector way = level(points[i] - points[i - 1]);
        // Adds up twice the signed area between curve and first point; its sign tells which way
        // the arch turns.
        bend += Cross(level(points[i - 1] - points[0]), level(points[i] - points[0])).v[2];
        // A doubled point gives a segment of no length, for which t stays 0.
        const double square = Dot(way, way), t = square > 0 ? Dot(level(place - points[i - 1]), way) / square : 0;
        const double away = Length(level(place - (points[i - 1] + way * std::clamp(t, 0., 1.))));
        if (away < nearest) nearest = away, along = way;
    }
    const VolumeVector chord = level(points.back() - points.front());
    // With a chord of 50, a bend below 50 counts as straight.
    if (std::abs(bend) < 0.02 * Dot(chord, chord)) return {};
    return Unit(Cross(along, {{0, 0, bend > 0 ? 1. : -1.}}));
}

QString ViewLetters(const ViewPlane& plane, TImageType type, const PlannerHost& host) {
    // ViewUp leads to the lower edge of the picture, hence the minus.
    const VolumeVector up = -plane.ViewUp;
    if (type != TImageType::CrossSection) return SideLetters(plane.Tangent, up);
    const VolumeVector out = TowardsCheek(host.GetCurrentCPR(), plane.Origin);
    return SectionLetters(plane.Tangent, out);
}
