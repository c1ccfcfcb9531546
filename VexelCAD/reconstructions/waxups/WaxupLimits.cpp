/*
 * Collects what the search for an implant's limits needs and runs it for one tooth or as a step
 * over a whole design. Abutments are searched with their mesh and their own plan, profiles without
 * a mesh and along the implant's axis. Without a registered implant or a plan the list for a tooth
 * is empty.
 */
#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"

#include "VexelCAD/reconstructions/abutments/AbutmentLimits.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"

using AbutmentWorkflow::FindLimits, AbutmentWorkflow::NeedLimits;

WaxupLimits::Limits WaxupLimits::OfAbutment(const WaxupBridgeDesign& design, int tooth) {
    const auto plan = design.channels.find(tooth);
    const xMarkerRegistration* const implant = design.implants.Registered(tooth);
    xPolyData* const body = design.Mesh(WaxupAbutments::Abutment, tooth);
    return implant && body && plan != design.channels.end() ? FindLimits(*implant, plan->second, body, false)
                                                            : Limits();
}

Status WaxupLimits::NeedAbutments(CrownDesign& crowns, Job&) {
    // The cast isn't checked, so this step may only run on designs that were made as
    // WaxupBridgeDesign.
    const auto& design = static_cast<const WaxupBridgeDesign&>(crowns);
    return NeedLimits(design.channels, false,
                      [&](int tooth, const abutments::Plan&) { return OfAbutment(design, tooth); });
}

WaxupLimits::Limits WaxupLimits::OfProfile(const WaxupBridgeDesign& design, int tooth) {
    const auto known = design.profiles.find(tooth);
    const xMarkerRegistration* const implant = design.implants.Registered(tooth);
    if (!implant || known == design.profiles.end()) return {};
    abutments::Plan plan = known->second;
    // Only the copy gets the implant's axis; the design's own profile keeps the seat it has.
    plan.seat.axis = ml::vec3f(implant->GetAxis());
    return FindLimits(*implant, plan, nullptr, true);
}

Status WaxupLimits::NeedProfiles(CrownDesign& crowns, Job&) {
    const auto& design = static_cast<const WaxupBridgeDesign&>(crowns);
    return NeedLimits(design.profiles, true,
                      [&](int tooth, const abutments::Plan&) { return OfProfile(design, tooth); });
}
