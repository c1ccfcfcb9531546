/*
 * Picks the abutment lean with which a screw from a found implant comes nearest to the crown, and
 * the point where that screw comes out. The crown is first swung about the implant axis towards
 * the turned lateral axis, then each lean is rated by distance plus angle. The constructor does
 * all of this in one go and also sets the signs that steer the next search.
 */
#include "VexelView/positioning/AbutmentChoice.h"

#include "VexelView/positioning/PositioningLog.h"

namespace positioning {
namespace {

// The straight lean comes first, so it wins a tie in ClosestAngle. With the default angles there
// are 13 candidates: one straight and six to each side.
std::vector<AbutmentLean> AbutmentCandidates(const Input& input) {
    std::vector<int> angles = input.abutmentAngles;
    if (angles.empty()) angles = {10, 15, 17, 20, 25, 30};
    std::vector<AbutmentLean> leans{{0, 0}};
    for (const double side : {1, -1})
        for (const int angle : angles) leans.push_back({double(angle), side});
    return leans;
}

/// The crown's top and direction, swung about the implant into the plane in which its abutments lean.
struct SwungCrown {
    Vec foot, rotatedCrownTop, rotatedPrincipalDir;

    SwungCrown(const Site& site, const ImplantPose& pose) {
        const Vec &top = pose.implantTopPoint, &out = pose.implantAxis;
        foot = top + out * ml::dot(site.crownTopPoint - top, out);
        const Vec aside = site.crownTopPoint - foot;
        double rotationAngle = FullAngleBetween(aside, pose.turnedLateralAxis, out) / Degree;
        // Folds the turn into -90 to 90 degrees, so the crown swings to the nearer half of the
        // lateral line: 150 becomes -30. The other half is reached by the candidates' sign.
        if (rotationAngle > 90) rotationAngle -= 180;
        if (rotationAngle < -90) rotationAngle += 180;
        Log({"rotationAngle"}, rotationAngle);
        rotatedCrownTop = foot + Turn(aside, out, rotationAngle);
        rotatedPrincipalDir = site.toothPlane.Project(foot + Turn(site.principalDir, out, rotationAngle)) - foot;
    }
};

AbutmentLean ClosestAngle(const Input& input, const Site& site, const ImplantPose& pose, const SwungCrown& crown) {
    AbutmentLean best;
    double least = std::numeric_limits<double>::max();
    for (const AbutmentLean& lean : AbutmentCandidates(input)) {
        double distance, angle;
        // An angled lean is measured against the swung crown, the straight one against the crown's
        // unswung points on the tooth plane.
        if (lean.IsAngled()) {
            const ScrewAxis axis(pose, lean);
            distance = DistanceToRay(crown.rotatedCrownTop, axis.abutmentPivot, axis.abutmentDirection);
            angle = AngleBetween(crown.rotatedPrincipalDir, axis.abutmentDirection);
        } else {
            distance = DistanceToRay(site.crownTopPointOnPlane, pose.implantTopPoint, pose.implantAxis);
            angle = AngleBetween(site.principalDirOnPlane, pose.implantAxis);
        }
        if (distance + angle >= least) continue;
        least = distance + angle;
        best = lean;
    }
    Log({"optimizationAbutmentAngle.value().first", "optimizationAbutmentAngle.value().second"}, best.angle, best.sign);
    return best;
}

}  // namespace

AbutmentChoice::AbutmentChoice(const Run& run, const Site& site, const Parameters& parameters) {
    const ImplantPose pose(site, parameters);
    const SwungCrown crown(site, pose);
    if (run.input.positionAbutments) optimizationAbutmentAngle = ClosestAngle(run.input, site, pose, crown);

    auto& [shift, lean] = abutmentOptimizationDistanceAngleOffsetSign;
    const Vec &top = pose.implantTopPoint, &out = pose.implantAxis;
    const Vec across = ml::cross(out, pose.turnedLateralAxis);
    if (optimizationAbutmentAngle && optimizationAbutmentAngle->IsAngled()) {
        // The bend lies on the implant axis and rises with the angle: about 4.07 mm below the top
        // at 10 degrees, 0.46 mm above it at 30. At 0 the tangent would divide by zero, so this
        // needs an angled lean.
        const Vec bend = top + out * (2.45 - 1.15 / std::tan(optimizationAbutmentAngle->angle * Degree));
        const Vec direction = ScrewAxis(pose, *optimizationAbutmentAngle).abutmentDirection;
        shift = lean = FullAngleBetween(crown.rotatedCrownTop - bend, direction, across) < 0 ? 1 : -1;

        // The crown's top at its distance from the axis, on the line to the inside of the arch.
        Vec inward = ml::normalized(ml::cross(site.toothPlaneNormal, out));
        if (ml::dot(inward, run.curve.Center() - crown.foot) < 0) inward = -inward;
        const Vec aside = site.crownTopPoint - crown.foot;
        // The sign keeps the crown's side: a top 2 mm from the axis on the outer side gives a
        // point 2 mm against `inward`.
        screwEntryPoint = crown.foot + inward * std::copysign(ml::length(aside), ml::dot(inward, aside));
    } else {
        screwEntryPoint = site.crownTopPointOnPlane;
        // Only the lean is set here; the shift keeps the -1 of its initialiser.
        lean = FullAngleBetween(screwEntryPoint - top, out, across) < 0 ? 1 : -1;
    }
    if (ml::dot(ml::cross(-site.depthAxis, site.toothPlaneNormal), site.lateralAxis) > 0) lean = -lean;
    Log({"abutmentOptimizationDistanceAngleOffsetSign.first", "abutmentOptimizationDistanceAngleOffsetSign.second"},
        shift, lean);
}

}  // namespace positioning
