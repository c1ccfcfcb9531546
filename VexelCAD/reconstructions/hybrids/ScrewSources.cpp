#include "VexelCAD/reconstructions/hybrids/ScrewSources.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

namespace {

AbutmentPlans ChannelsOf(const xReconstruction& work) {
    AbutmentPlans all;
    if (const auto* const abutments = dynamic_cast<const Reconstruction<AbutmentDesign>*>(&work)) {
        for (const AbutmentDesign& design : abutments->Take()) all.insert(design.plans.begin(), design.plans.end());
    } else if (Steps::Find(work.GetTable(), Steps::ScrewAccesses)) {
        for (const auto& design : work.Take())
            for (const auto& [tooth, plan] : static_cast<const WaxupBridgeDesign&>(*design).channels)
                if (const auto channel = WaxupBridge::FindChannel(work, tooth)) all[tooth] = *channel;
    }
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

Act<CrownDesign> ScrewSources::Import(const AbutmentPlans& channels) {
    return [=](CrownDesign& design, Job& job) -> Status {
        for (auto& [tooth, plan] : static_cast<WaxupBridgeDesign&>(design).channels) {
            const auto known = channels.find(tooth);
            if (known == channels.end()) continue;
            plan.seat = known->second.seat;
            design.meshes.erase({WaxupBridge::ScrewAccess, tooth});  // it isn't where the hand has moved it
            if (Status set = WaxupBridge::SetChannel(tooth, known->second.channel, true)(design, job); !set) return set;
        }
        return {};
    };
}
