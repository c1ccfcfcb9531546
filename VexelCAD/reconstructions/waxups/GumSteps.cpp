/*
 * Finds, proposes or takes over the profile on which each tooth's inside is led to the gum, then
 * applies it. A profile lives in two places, as a plan in `profiles` and as the mesh Profile, and
 * both are written by Keep and removed together when a tooth loses its own. LeadInsides and
 * OpenWax use the plans afterwards to lengthen the insides and open the wax. Designs arrive as
 * CrownDesign but are cast to WaxupBridgeDesign, so they have to be of that type.
 */
#include "VexelCAD/reconstructions/waxups/GumSteps.h"

#include "VexelCAD/library/waxups/GumProfile.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

// Takes the whole result, so that callers can pass on a failure as it is; the old plan and mesh
// then stay untouched.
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

/// On the gum around what has no wax yet that would tell how wide it comes out there.
Status ProposeProfile(CrownDesign& design, int tooth) {
    constexpr float Wider = 0.7f, Above = 15;  // mm
    static_cast<WaxupBridgeDesign&>(design).profiles.erase(tooth);
    design.meshes.erase({GumSteps::Profile, tooth});
    const std::vector<ml::vec3f>& margin = design.margins.at(tooth).points;
    const ml::vec3f up = normalized(design.DirectionOf(tooth)), middle = abutments::Middle(margin);
    const auto gum = design.Mesh(Roles::Model)->polygon_tree();
    std::vector<ml::vec3f> line;
    for (const ml::vec3f& p : margin) {
        // Only the part of `out` across the axis counts, so the point moves sideways and not up or
        // down. One 3 mm from the axis lands at 3.7 mm.
        const ml::vec3f out = p - middle, place = p + normalized(out - up * dot(out, up)) * Wider;
        // Looks from 15 mm above the point to 15 mm below it and takes the first gum from above.
        // Points over a gap in the scan are left out of the line.
        if (const auto hit = gum->first_hit({ml::vec3d(place + up * Above), ml::vec3d(-up)}, 0, 2 * Above))
            line.emplace_back(hit.point);
    }
    const auto profile =
        waxups::TakeGumProfile(line, design.Mesh(Roles::Model), design.Mesh(Bottom, tooth), design.DirectionOf(tooth));
    return profile ? Keep(design, tooth, profile) : Status();  // it ends on its base
}

// Without wax the profile is proposed from the margin, otherwise it is read from where the wax
// meets the gum.
Status FindProfile(CrownDesign& design, int tooth) {
    if (!design.Mesh(Crown, tooth)) return ProposeProfile(design, tooth);
    const auto found =
        waxups::FindGumProfile(design.Mesh(Roles::Model), design.Mesh(Crown, tooth), design.Mesh(Bottom, tooth),
                               design.DirectionOf(tooth), !design.implants.Registered(tooth));
    if (!found) return OfTooth(tooth, found.error());
    // The outer result tells whether the search failed, the inner one whether there is a profile;
    // having none is a valid answer and clears the old one.
    if (*found) return Keep(design, tooth, **found);
    static_cast<WaxupBridgeDesign&>(design).profiles.erase(tooth);
    design.meshes.erase({GumSteps::Profile, tooth});
    return {};
}

}  // namespace

Status GumSteps::FindProfiles(CrownDesign& design, Job& job) {
    // Clears the plans of all teeth, also of those no longer crowned, which the loop below
    // wouldn't reach.
    static_cast<WaxupBridgeDesign&>(design).profiles.clear();
    if (Status taken = WaxupWorkflow::TakeWaxup(design, job); !taken) return taken;
    for (const int tooth : design.Crowned()) {
        if (job.IsCancelled()) return Cancelled();
        if (Status found = FindProfile(design, tooth); !found) return found;
    }
    return {};
}

Status GumSteps::ProposeProfiles(CrownDesign& design, Job& job) {
    for (const int tooth : design.Crowned()) {
        if (job.IsCancelled()) return Cancelled();
        if (Status made = ProposeProfile(design, tooth); !made) return made;
    }
    return {};
}

Status GumSteps::LeadInsides(CrownDesign& design, Job& job) {
    return MakeForEach(design.Crowned(), design, Bottom, [&](int tooth) {
        xPolyDataPtr inside = MakePolyData();
        // LeadOn takes over the mesh and hands the same one back where there is no profile, so it
        // gets one of its own and not the design's.
        inside->ShallowCopy(design.Mesh(Bottom, tooth));
        return design.LeadOn(tooth, std::move(inside), job);
    });
}

Status GumSteps::OpenWax(CrownDesign& design, Job&) {
    // Only teeth with a profile are opened; the wax of the others stays as it is.
    std::vector<int> led;
    for (const auto& [tooth, plan] : static_cast<const WaxupBridgeDesign&>(design).profiles) led.push_back(tooth);
    return MakeForEach(led, design, Crown, [&](int tooth) {
        return waxups::OpenWax(design.Mesh(Crown, tooth), design.Mesh(Bottom, tooth), design.DirectionOf(tooth));
    });
}

Result<xPolyDataPtr> WaxupBridgeDesign::LeadOn(int tooth, xPolyDataPtr inside, Job& job) const {
    const auto plan = profiles.find(tooth);
    // Without a plan the inside goes back unchanged, so callers needn't ask for a profile first.
    if (plan == profiles.end()) return inside;
    return waxups::LeadToGum(plan->second.profile, inside.get(), DirectionOf(tooth), job);
}

// Searches the designs in turn and returns a copy from the first that knows the tooth.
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

// Searches again instead of restoring a stored profile, so it follows the wax and the gum as they
// are now.
Act<CrownDesign> GumSteps::Skip(int tooth) {
    return
        [=](CrownDesign& design, Job&) { return design.Mesh(Bottom, tooth) ? FindProfile(design, tooth) : Status(); };
}

Act<CrownDesign> GumSteps::Trace(int tooth, const std::vector<ml::vec3f>& line, const MeshPtr& gum) {
    // The act shares ownership of `gum`, which keeps that scan alive until it runs.
    return [=](CrownDesign& design, Job&) -> Status {
        if (!design.Mesh(Bottom, tooth)) return {};
        // A line that yields no profile is reported here, while ProposeProfile lets the tooth go
        // without one.
        return Keep(design, tooth,
                    waxups::TakeGumProfile(line, gum ? gum.get() : design.Mesh(Roles::Model),
                                           design.Mesh(Bottom, tooth), design.DirectionOf(tooth)));
    };
}
