#include "VexelCAD/reconstructions/waxups/WaxupLimits.h"

#include "VexelCAD/reconstructions/abutments/AbutmentLimits.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"

using AbutmentWorkflow::FindLimits, AbutmentWorkflow::Limit, AbutmentWorkflow::NeedLimits;

Status WaxupLimits::NeedAbutments(CrownDesign& design, Job&) {
    const AbutmentPlans& plans = static_cast<const WaxupBridgeDesign&>(design).channels;
    return NeedLimits(plans, false, [&](int tooth, const abutments::Plan& plan) {
        const xMarkerRegistration* const implant = design.implants.Registered(tooth);
        xPolyData* const body = design.Mesh(WaxupAbutments::Abutment, tooth);
        return implant && body ? FindLimits(*implant, plan, body, false) : std::vector<Limit>();
    });
}

Status WaxupLimits::NeedProfiles(CrownDesign& design, Job&) {
    const AbutmentPlans& plans = static_cast<const WaxupBridgeDesign&>(design).profiles;
    return NeedLimits(plans, true, [&](int tooth, abutments::Plan plan) {
        const xMarkerRegistration* const implant = design.implants.Registered(tooth);
        if (!implant) return std::vector<Limit>();
        plan.seat.axis = ml::vec3f(implant->GetAxis());
        return FindLimits(*implant, plan, nullptr, true);
    });
}
