#include "VexelCAD/reconstructions/waxups/GumSteps.h"

#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

Status Keep(CrownDesign& crowns, int tooth, const Result<abutments::Profile>& profile) {
    if (!profile) return OfTooth(tooth, profile.error());
    abutments::Plan& plan = static_cast<WaxupBridgeDesign&>(crowns).profiles[tooth];
    plan.profile = *profile;
    plan.direction = crowns.DirectionOf(tooth);
    crowns.Set(GumSteps::Profile, tooth,
               abutments::MakeSurface(waxups::SampleGumProfile(*profile, crowns.Mesh(Bottom, tooth), plan.direction),
                                      nullptr, nullptr));
    return {};
}

Status FindProfile(CrownDesign& design, int tooth) {
    const auto found =
        waxups::FindGumProfile(design.Mesh(Roles::Model), design.Mesh(Crown, tooth), design.Mesh(Bottom, tooth),
                               design.DirectionOf(tooth), !design.implants.Registered(tooth));
    if (!found) return OfTooth(tooth, found.error());
    if (*found) return Keep(design, tooth, **found);
    static_cast<WaxupBridgeDesign&>(design).profiles.erase(tooth);
    design.meshes.erase({GumSteps::Profile, tooth});
    return {};
}

}  // namespace

Status GumSteps::FindProfiles(CrownDesign& design, Job& job) {
    static_cast<WaxupBridgeDesign&>(design).profiles.clear();
    if (Status taken = WaxupWorkflow::TakeWaxup(design, job); !taken) return taken;
    for (const int tooth : design.Crowned()) {
        if (job.IsCancelled()) return Cancelled();
        if (Status found = FindProfile(design, tooth); !found) return found;
    }
    return {};
}

Status GumSteps::LeadInsides(CrownDesign& design, Job& job) {
    return MakeForEach(design.Crowned(), design, Bottom, [&](int tooth) {
        xPolyDataPtr inside = MakePolyData();
        inside->ShallowCopy(design.Mesh(Bottom, tooth));
        return design.LeadOn(tooth, std::move(inside), job);
    });
}

Status GumSteps::OpenWax(CrownDesign& design, Job&) {
    std::vector<int> led;
    for (const auto& [tooth, plan] : static_cast<const WaxupBridgeDesign&>(design).profiles) led.push_back(tooth);
    return MakeForEach(led, design, Crown, [&](int tooth) {
        return waxups::OpenWax(design.Mesh(Crown, tooth), design.Mesh(Bottom, tooth), design.DirectionOf(tooth));
    });
}

Result<xPolyDataPtr> WaxupBridgeDesign::LeadOn(int tooth, xPolyDataPtr inside, Job& job) const {
    const auto plan = profiles.find(tooth);
    if (plan == profiles.end()) return inside;
    return waxups::LeadToGum(plan->second.profile, inside.get(), DirectionOf(tooth), job);
}

std::optional<abutments::Profile> GumSteps::Find(const xReconstruction& workflow, int tooth) {
    for (const auto& design : workflow.Take()) {
        const AbutmentPlans& known = static_cast<const WaxupBridgeDesign&>(*design).profiles;
        if (const auto plan = known.find(tooth); plan != known.end()) return plan->second.profile;
    }
    return {};
}

Act<CrownDesign> GumSteps::Set(int tooth, const abutments::Profile& profile) {
    return [=](CrownDesign& design, Job&) {
        return design.Mesh(Bottom, tooth) ? Keep(design, tooth, profile) : Status();  // it's of the other jaw
    };
}

Act<CrownDesign> GumSteps::Skip(int tooth) {
    return
        [=](CrownDesign& design, Job&) { return design.Mesh(Bottom, tooth) ? FindProfile(design, tooth) : Status(); };
}

Act<CrownDesign> GumSteps::Trace(int tooth, const std::vector<ml::vec3f>& line) {
    return [=](CrownDesign& design, Job&) -> Status {
        if (!design.Mesh(Bottom, tooth)) return {};
        return Keep(design, tooth,
                    waxups::TakeGumProfile(line, design.Mesh(Roles::Model), design.Mesh(Bottom, tooth),
                                           design.DirectionOf(tooth)));
    };
}
