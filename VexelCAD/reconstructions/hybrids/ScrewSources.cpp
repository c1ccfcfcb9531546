/*
 * Lets a work take over the screw channels of other works in the project, or find them from a line
 * drawn around an opening. Find collects the channels by work, for the user to choose from. Import
 * and Detect return acts that both end in Lead, which moves the seat of a channel that the design
 * already has and makes its mesh anew. Neither adds a channel for a tooth without one.
 */
#include "VexelCAD/reconstructions/hybrids/ScrewSources.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/abutments/Opening.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/steps/ToothFailure.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

namespace {

AbutmentPlans ChannelsOf(const xReconstruction& work) {
    AbutmentPlans all;
    if (const auto* const abutments = dynamic_cast<const Reconstruction<AbutmentDesign>*>(&work)) {
        for (const AbutmentDesign& design : abutments->Take()) all.insert(design.plans.begin(), design.plans.end());
    } else if (Steps::Find(work.GetTable(), Steps::ScrewAccesses)) {
        // The cast relies on works with a screw access step having designs of this type.
        // `channels` says which teeth to ask for, and a tooth for which FindChannel gives nothing
        // is left out.
        for (const auto& design : work.Take())
            for (const auto& [tooth, plan] : static_cast<const WaxupBridgeDesign&>(*design).channels)
                if (const auto channel = WaxupBridge::FindChannel(work, tooth)) all[tooth] = *channel;
    }
    // Leaves only plans of type 0 with an extended tube. A work that has none of these isn't
    // offered as a source.
    std::erase_if(all, [](const auto& one) { return one.second.type != 0 || !one.second.params.ExtendTube; });
    return all;
}

}  // namespace

std::vector<ScrewSources::Source> ScrewSources::Find(const xReconstruction& own) {
    std::vector<Source> sources;
    for (const auto& any : xDocument::GetInstance()->GetReconstructions()) {
        const auto* const work = dynamic_cast<const xReconstruction*>(any.get());
        if (!work || work->GetId() == own.GetId()) continue;
        if (AbutmentPlans channels = ChannelsOf(*work); !channels.empty())
            sources.push_back({work->GetName(), std::move(channels)});
    }
    return sources;
}

static Status Lead(CrownDesign& design, int tooth, const abutments::Seat& seat, const TPillarParams& channel,
                   Job& job) {
    // at() throws if the tooth has no channel, so callers look it up first.
    static_cast<WaxupBridgeDesign&>(design).channels.at(tooth).seat = seat;
    design.meshes.erase({WaxupBridge::ScrewAccess, tooth});  // it isn't where the hand has moved it
    return WaxupBridge::SetChannel(tooth, channel, true)(design, job);
}

Act<CrownDesign> ScrewSources::Import(const AbutmentPlans& channels) {
    // The channels are captured by value, so the act may run after the caller's are gone.
    return [=](CrownDesign& design, Job& job) -> Status {
        // Goes through a copy, as Lead changes the design's own channels meanwhile. If the design
        // has 14 and 16 and the source 14 and 24, only 14 is moved. The first failure ends it,
        // with the teeth before it already moved.
        for (const auto& [tooth, plan] : AbutmentPlans(static_cast<WaxupBridgeDesign&>(design).channels))
            if (const auto known = channels.find(tooth); known != channels.end())
                if (Status led = Lead(design, tooth, known->second.seat, known->second.channel, job); !led) return led;
        return {};
    };
}

Act<CrownDesign> ScrewSources::Detect(const xMarginLine& rim) {
    return [=](CrownDesign& design, Job& job) -> Status {
        const AbutmentPlans& channels = static_cast<WaxupBridgeDesign&>(design).channels;
        const auto known = channels.find(rim.tooth);
        if (known == channels.end()) return {};  // it's of the other jaw
        const auto opening = abutments::FindOpening(rim.points, design.DirectionOf(rim.tooth));
        if (!opening)
            return OfTooth(rim.tooth, {Failure::Kind::BadInput,
                                       QT_TR_NOOP("The line doesn't run evenly around an opening. Click more points "
                                                  "on its rim.")});
        // A lower bound for the channel: an opening of radius 0.3 gives 0.5, one of 1.2 stays 1.2.
        // The other parameters remain as they were.
        constexpr float Narrowest = 0.5f;
        TPillarParams channel = known->second.channel;
        channel.SlotRadii = std::max(Narrowest, opening->radius);
        return Lead(design, rim.tooth, *opening, channel, job);
    };
}
