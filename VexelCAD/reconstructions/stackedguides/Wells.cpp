#include "VexelCAD/reconstructions/stackedguides/Wells.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/stackedguides/GuideEnds.h"
#include "VexelCAD/library/stackedguides/Wells.h"
#include "VexelCAD/reconstructions/stackedguides/GuideLimits.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

namespace StackedGuideWorkflow {

Status InitializeWells(StackedGuideDesign& design, Job&) {
    for (const auto& [tooth, plan] : design.channels)
        design.Set(Well, tooth,
                   stacked::MakeWell(abutments::Frame(plan.seat.platform, plan.seat.axis), plan.channel.SlotRadii));
    return {};
}

Status MakeSecondProsthesis(StackedGuideDesign& design, Job& job) {
    constexpr double Deep = 0.5;
    const MeshPtr screwed = design.Shared(Prosthesis);
    if (!screwed || design.isReduction || !design.TakesProsthesis()) return {};
    const stacked::GuideLevels levels = LevelsOf(design);
    xPolyDataPtr other = MakePolyData();
    other->ShallowCopy(design.hasWells ? design.Mesh(UnopenedProsthesis) : screwed.get());
    if (design.hasWells) {
        SolidChain seated(std::move(other), static_cast<int>(design.cones.size()), job);
        for (const StackedCone& cone : design.cones)
            seated.Subtract(Cone.name, stacked::MakeCone(ConeOf(cone), levels, Deep, design.conesTolerance).get());
        const auto held = seated.Take();
        auto open = held ? OpenForScrews(design, held->get(), true, job) : tl::unexpected(held.error());
        if (!open) return tl::unexpected(open.error());
        other = std::move(*open);
    }
    auto ended = stacked::CutEnds(std::move(other), Prosthesis.name, MiddleOf(design), levels, job);
    if (!ended) return tl::unexpected(ended.error());
    design.meshes[{DirudProsthesis, 0}] = screwed;
    design.Set(Prosthesis, 0, std::move(*ended));
    return {};
}

ScrewWays::ScrewWays(const StackedGuideDesign& design, float wider) {
    constexpr float Far = 100;
    for (const auto& [tooth, plan] : design.channels)
        for (xPolyDataPtr& part : abutments::MakeScrewChannel(plan.seat, plan.channel, Far, Far, wider)) {
            ways.push_back({design.sites.at(tooth).name.toStdString(), part.get()});
            bodies.push_back(std::move(part));
        }
}

Result<xPolyDataPtr> OpenForScrews(const StackedGuideDesign& design, xPolyData* prosthesis, bool wells, Job& job) {
    constexpr double Crumb = 0.001;
    const ScrewWays screws(design);
    std::vector<stacked::NamedBody> ways = screws.ways;
    if (wells) {
        ways.clear();
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Well) ways.push_back({design.sites.at(part.second).name.toStdString(), mesh.get()});
    }
    if (prosthesis->GetNumberOfRegions() == 1) return stacked::JoinPiece(prosthesis, Prosthesis.name, {}, ways, job);
    SolidChain open(prosthesis, static_cast<int>(ways.size()) + 1, job);  // its slot has parted it
    for (const auto& [name, way] : ways) open.Subtract(name, way);
    return open.DropSmall(Prosthesis.name, Crumb).Take();
}

}  // namespace StackedGuideWorkflow
