/*
 * Slides an implant along a fixed direction in steps of 0.1 mm and keeps the last position that
 * has room. Each step is tried on a copy of the parameters, so a blocked one leaves them
 * untouched. Lengthening follows only after a blocked step, not when the step limit ended the
 * move.
 */
#include "VexelView/positioning/AxialAdjustment.h"

namespace positioning {
namespace {

constexpr double Step = 0.1;

bool HasRoom(const Run& run, const Site& site, const Parameters& p) {
    const ImplantPose pose(site, p);
    if (site.bone.IsCollidingWithCylinder(pose.Body(p[Width] / 2 + 0.05, p[Height]))) return false;
    const auto sleeve = SleeveOf(run, pose, p[Width]);
    return !sleeve || !site.anatomy.IsCollidingWithCylinder(*sleeve);
}

bool CanGrow(const Run& run, const Site& site, const Parameters& p) {
    const ImplantPose pose(site, p);
    // Looks 1 mm beyond the next step: a 10 mm implant is tested with 11.1 mm.
    const double radius = p[Width] / 2 + 0.05, length = p[Height] + Step + 1;
    return !site.bone.IsCollidingWithCylinder(pose.Body(radius, length)) &&
           std::ranges::none_of(run.nerves, [&](const xImplantPositioningCollider& nerve) {
               return nerve.IsCollidingWithCylinder(pose.Body(radius, length, 1));
           });
}

}  // namespace

void axialAdjustment(const Run& run, const Site& site, Parameters& p, const AxialAdjustment& how) {
    const double maxHeight = run.sizes.maxHeight;
    const ImplantPose pose(site, p);
    const Vec step = (how.lean.IsAngled() ? ScrewAxis(pose, how.lean).abutmentDirection : pose.implantAxis) * Step;
    bool blocked = false;
    for (int i = 0; i <= how.stepLimit && !blocked; ++i) {
        Parameters next = p;
        next[Depth] += ml::dot(step, site.depthAxis);
        next[LateralOffset] += ml::dot(step, site.lateralAxis);
        next[MesioDistalOffset] += ml::dot(step, site.toothPlaneNormal);
        blocked = !HasRoom(run, site, next);
        if (blocked) break;
        // What the step takes from the depth is added to the height, so the apex stays: 0.1 mm
        // straight out turns 10 mm into 10.1. At maxHeight the gain ends and the apex moves along.
        if (how.keepApex) next[Height] = std::min(maxHeight, p[Height] - ml::dot(step, site.depthAxis));
        p = std::move(next);
    }
    if (!blocked || !how.lengthen) return;
    while (p[Height] < maxHeight - 0.001 && CanGrow(run, site, p)) p[Height] = std::min(maxHeight, p[Height] + Step);
}

}  // namespace positioning
