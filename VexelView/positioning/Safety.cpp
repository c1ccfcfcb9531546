/*
 * Measures how far an implant, taken as a cylinder, stays from the bone's surface, the nerves and
 * the implants that already stand. SafetyCheck cuts out the bone near one place once and can then
 * be asked about many implants there; CheckImplant does both for a single one. Nerves and standing
 * implants go through the same distance function, as lines with a thickness.
 */
#include "VexelView/positioning/Safety.h"

#include "VexelCAD/library/cut/ExtractMesh.h"
#include "VexelView/positioning/SurfaceMesh.h"

namespace positioning {
namespace {

// Negative inside. The cylinder runs from its base against its axis. With radius 2 and length 10,
// a point 5 beside the axis and 14 down is 3 beside and 4 beyond, so 5 away; one 1 beside and 3
// down gives -1, the nearer wall.
double DistanceTo(const Cylinder& c, const Vec& point) {
    const Vec to = point - c.base;
    const double down = -ml::dot(to, c.axis);
    const double beside = ml::length(Across(to, c.axis)) - c.radius;
    const double beyond = std::abs(down - c.length / 2) - c.length / 2;
    if (beside <= 0 && beyond <= 0) return std::max(beside, beyond);
    return std::hypot(std::max(beside, 0.0), std::max(beyond, 0.0));
}

double DistanceTo(const Cylinder& c, const Nerve& nerve) {
    constexpr double Spacing = 0.1;
    double nearest = std::numeric_limits<double>::max();
    for (std::size_t i = 0; i < nerve.line.size(); ++i) {
        const Vec from(nerve.line[i]), way = Vec(nerve.line[std::min(i + 1, nerve.line.size() - 1)]) - from;
        // A piece that is far away needs no close look.
        const double length = ml::length(way);
        // Along a piece the distance can shrink by no more than the piece's length.
        if (DistanceTo(c, from) - length > nearest) continue;
        const int steps = static_cast<int>(std::min(std::ceil(length / Spacing), 1e5));
        // The last point is paired with itself, which gives 0 steps; it is still measured once,
        // without dividing by 0.
        for (int k = 0; k <= steps; ++k)
            nearest = std::min(nearest, DistanceTo(c, from + way * (steps == 0 ? 0.0 : double(k) / steps)));
    }
    return nearest - nerve.diameter / 2;
}

xPolyDataPtr Around(xPolyData* bone, const Vec& place) {
    constexpr double Reach = 30;
    const double bounds[]{place.x - Reach, place.x + Reach, place.y - Reach,
                          place.y + Reach, place.z - Reach, place.z + Reach};
    xPolyDataPtr inside = MakePolyData(), outside = MakePolyData();
    xMeshLibrary::ExtractMeshInsideBounds(bone, bounds, inside.get(), outside.get());
    return inside;
}

}  // namespace

// Input and standing implants are kept as references and must outlive the check.
SafetyCheck::SafetyCheck(const Input& input, const std::vector<Standing>& standing, xPolyData* bone, const Vec& place)
    : m_input(input), m_standing(standing), m_bone(Around(bone, place).get()) {}

Clearance SafetyCheck::Check(const Cylinder& implant) const {
    Clearance clearance;
    clearance.inBone =
        !m_bone.IsEmpty() && m_bone.DistanceToCylinder(implant, xImplantPositioningCollider::Side::Inside) > 0;
    // Surface to surface, the smallest over all nerves; it stays unset when none has a line, and
    // then no distance is asked for.
    for (const Nerve& nerve : m_input.nerves) {
        if (nerve.line.empty()) continue;
        const auto distance = static_cast<float>(DistanceTo(implant, nerve));
        clearance.nerve = std::min(distance, clearance.nerve.value_or(distance));
    }
    clearance.keepsDistance = !clearance.nerve || *clearance.nerve >= m_input.nerveDistance;
    for (const Standing& other : m_standing)
        clearance.keepsDistance &= DistanceTo(implant, {{other.apex, other.top}, other.diameter}) >= other.distance;
    return clearance;
}

// The axis must point from the implant's tip to its top; its length doesn't matter.
Clearance CheckImplant(const Input& input, const ml::vec3f& top, const ml::vec3f& axis, float diameter, float length) {
    const xPolyDataPtr bone = ToMesh(input.bone);
    return SafetyCheck(input, input.standing, bone.get(), Vec(top))
        .Check({diameter / 2, length, Vec(top), ml::normalized(Vec(axis))});
}

}  // namespace positioning
