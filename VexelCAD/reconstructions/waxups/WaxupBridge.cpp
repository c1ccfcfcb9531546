/*
 * Places the screw channels of a bridge and keeps each plan in step with the mesh that shows it.
 * The user may move that mesh by hand, and the plan learns of it only when Follow compares the
 * mesh with one made anew from the plan. For this reason a step that changes a plan first takes
 * over what was moved, then changes it, and then sets a new mesh. PlaceChannels starts all plans
 * afresh, and KeepOpenChannels makes the final channels, as long as the crowns need them.
 */
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

#include "VexelCAD/library/abutments/Opening.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/crowns/ForEachTooth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupShrink.h"
#include "VexelCAD/reconstructions/waxups/WaxupThimbles.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

namespace {

constexpr float Height = 14;  ///< of channels that wait to be cut

// The cast isn't checked: the design has to be a WaxupBridgeDesign.
WaxupBridgeDesign& Own(CrownDesign& design) {
    return static_cast<WaxupBridgeDesign&>(design);
}

/// Where two of its points are now tells how the user has moved it.
void Follow(abutments::Plan& plan, xPolyData* shown) {
    const xPolyDataPtr made = MakeChannelMesh(plan, Height);
    // Points are matched by index, which works only between meshes that are built alike. Another
    // number of points means that they aren't, and the plan stays as it is.
    if (!shown || shown->GetNumberOfPoints() != made->GetNumberOfPoints()) return;
    const auto find = [&](const ml::vec3f& place) {
        const auto points = made->Points();
        return std::ranges::min_element(points, {}, [&](const ml::vec3f& p) { return ml::distance2(p, place); }) -
               points.begin();
    };
    // An inclined channel leaves the axis at its bend, so the axis is measured up to there and not
    // to the top.
    const ml::vec3f top = plan.channel.Inclined ? abutments::FindChannel(plan.seat, plan.channel).bend
                                                : plan.seat.platform + plan.seat.axis * Height;
    const auto from = find(plan.seat.platform), to = find(top);
    // The nearest points need not lie exactly on the platform and the axis. Taking them over from
    // an unmoved mesh would shift the plan a little each time.
    if (ml::distance(shown->Points()[from], made->Points()[from]) < 1e-3f &&
        ml::distance(shown->Points()[to], made->Points()[to]) < 1e-3f)
        return;
    plan.seat.platform = shown->Points()[from];
    plan.seat.axis = ml::normalized(shown->Points()[to] - shown->Points()[from]);
}

}  // namespace

// Null if none of the designs has that tooth.
std::shared_ptr<const WaxupBridgeDesign> WaxupBridge::DesignOf(const xReconstruction& workflow, int tooth) {
    for (const auto& design : workflow.Take())
        if (design->teeth.count(tooth)) return std::static_pointer_cast<const WaxupBridgeDesign>(design);
    return nullptr;
}

Status WaxupBridge::TakeHand(CrownDesign& crowns, Job&) {
    WaxupBridgeDesign& design = Own(crowns);
    // For all teeth at once. The meshes needn't be made again, as they already show the place that
    // the plan now takes over.
    for (auto& [tooth, plan] : design.channels) Follow(plan, design.Mesh(WaxupBridge::ScrewAccess, tooth));
    return {};
}

Status WaxupBridge::KeepOpenChannels(CrownDesign& crowns, Job& job) {
    if (Status merged = NeedMerged(crowns, job); !merged) return merged;
    for (const auto& [tooth, plan] : Own(crowns).channels) {
        // Goes first, so that pontics, closed channels and teeth without a crown are left without
        // one.
        crowns.meshes.erase({ScrewAccess, tooth});
        xPolyData* const crown = crowns.Mesh(Merged, tooth);
        if (!plan.params.ExtendTube || !crown || IsPontic(crowns, tooth)) continue;
        constexpr float Above = 2;
        float top = 0;
        for (const ml::vec3f& p : crown->Points()) top = std::max(top, dot(p - plan.seat.platform, plan.seat.axis));
        // Reaches 2 beyond the highest point of the crown along the axis: a crown that rises 9.5
        // above the platform gets a channel of 11.5, which goes right through.
        crowns.Set(ScrewAccess, tooth, MakeChannelMesh(plan, top + Above, plan.channel.ExtendToleranceOffset));
    }
    return {};
}

Status WaxupBridge::PlaceChannels(CrownDesign& crowns, Job&) {
    WaxupBridgeDesign& design = Own(crowns);
    for (const int tooth : design.Crowned()) {
        // Each crowned tooth needs its margin here, or `at` throws.
        const xMarginLine& line = design.margins.at(tooth);
        abutments::Plan plan;
        plan.direction = line.direction;
        // Crowns of a bridge come off together, but each screw goes where its scanned base has it.
        const auto base =
            design.implants.Registered(tooth) ? std::nullopt : abutments::FindOpening(line.points, line.direction);
        plan.seat = base.value_or(abutments::Seat{abutments::Middle(line.points), ml::normalized(line.direction)});
        float nearest = 99;
        for (const ml::vec3f& p : line.points) nearest = std::min(nearest, ml::distance(p, plan.seat.platform));
        constexpr float Wall = 0.8f;
        plan.seat.radius = nearest;
        // Leaves a wall of 0.8 to the nearest point of the margin: 1.6 gives a radius of 0.8. A
        // nearest point at 1 would give 0.2, which is raised to 0.5. The default radius is the
        // upper limit.
        plan.channel.SlotRadii = std::clamp(nearest - Wall, 0.5f, plan.channel.SlotRadii);
        const std::size_t third = line.points.size() / 3;
        // Three points stand for the margin until an abutment is made, which samples its own
        // border. Of 90 points these are 0, 30 and 60.
        plan.profile.controls = {{line.points[0], line.points[third], line.points[2 * third]}};
        design.Set(WaxupBridge::ScrewAccess, tooth, MakeChannelMesh(plan, Height));
        design.channels[tooth] = std::move(plan);
    }
    return {};
}

std::optional<abutments::Plan> WaxupBridge::FindChannel(const xReconstruction& workflow, int tooth) {
    for (const auto& design : workflow.Take()) {
        const AbutmentPlans& known = static_cast<const WaxupBridgeDesign&>(*design).channels;
        const auto channel = known.find(tooth);
        if (channel == known.end()) continue;
        // A copy takes over what was moved by hand, so asking changes nothing in the design.
        abutments::Plan plan = channel->second;
        Follow(plan, design->Mesh(ScrewAccess, tooth));
        return plan;
    }
    return {};
}

Act<CrownDesign> WaxupBridge::SetChannel(int tooth, const TPillarParams& shape, bool enabled,
                                         const std::optional<ml::vec3f>& axis) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        WaxupBridgeDesign& design = Own(crowns);
        const auto known = design.channels.find(tooth);
        if (known == design.channels.end()) return {};
        // Before the plan changes, because the shown mesh can only be compared with one of the old
        // shape. Afterwards the new shape would pass for a movement, or the movement would be
        // lost.
        if (Status moved = TakeHand(design, job); !moved) return moved;
        abutments::Plan& plan = known->second;
        plan.channel = shape;
        plan.params.ExtendTube = enabled;
        // Replaces only the direction, so a platform that was moved by hand stays there.
        if (axis) plan.seat.axis = ml::normalized(*axis);
        design.Set(ScrewAccess, tooth, MakeChannelMesh(plan, Height));
        return {};
    };
}

Act<CrownDesign> WaxupBridge::ResetOrigin(int tooth) {
    return [=](CrownDesign& crowns, Job& job) -> Status {
        WaxupBridgeDesign& design = Own(crowns);
        const auto known = design.channels.find(tooth);
        if (known == design.channels.end()) return {};
        if (Status moved = TakeHand(design, job); !moved) return moved;
        abutments::Plan& plan = known->second;
        // Takes back the offsets within the plan. The axis stays as the user has turned it.
        plan.channel.Aside = {};
        plan.channel.VerticalOffset = 0;
        // Only without an implant was the whole of it moved.
        const auto line = design.margins.find(tooth);
        if (!design.implants.Registered(tooth) && line != design.margins.end() && line->second.IsDefined())
            plan.seat.platform = abutments::Middle(line->second.points);
        design.Set(ScrewAccess, tooth, MakeChannelMesh(plan, Height));
        return {};
    };
}
