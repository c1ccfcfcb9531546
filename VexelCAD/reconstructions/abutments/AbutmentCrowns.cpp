#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"

#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/abutments/ChannelMesh.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/engine/Guests.h"

namespace {

/// The steps of crowns under the numbers that projects know. Their margins are there already, and every finished crown
/// is open to its screw.
const WorkflowTable& Table() {
    enum Own : int {
        CrownBottoms = 1,
        Modelled = 2,
        Merged = 3,
        Connected = 5,
        Reduced = 9,
        Milling = 10,
        ReducedBridge = 13,
        Placement = 16
    };
    static const WorkflowTable table = [] {
        using namespace CrownWorkflow;
        WorkflowTable crowns = CrownWorkflow::Table.Renumbered({{InsideParts, CrownBottoms},
                                                                {TeethPlacement, Placement},
                                                                {Modelation, Modelled},
                                                                {MergedBridge, Own::Merged},
                                                                {CrownWorkflow::Connectors, 4},
                                                                {ConnectedBridge, Connected},
                                                                {CrownWorkflow::Shrink, 6},
                                                                {ShrinkConnectors, 7},
                                                                {ShrunkCrowns, Reduced},
                                                                {ShrunkBridge, ReducedBridge},
                                                                {MillingDirection, 12},
                                                                {MillingSubtraction, Milling},
                                                                {MillingEnd, 11},
                                                                {Overpress::StandsIn, 14}});
        crowns.type = 8;
        crowns.element = "CrownBridgeAbutmentReconstruction";
        crowns.jaws = "CBAOpposingReconstructionsMap";
        crowns.steps.at(CrownBottoms).makes.insert(ScrewAccess);
        for (const int step : {Modelled, Placement}) crowns.steps.at(step).shows[ScrewAccess] = 0.5;
        for (const int last : {int{Own::Merged}, int{Connected}, int{Reduced}, int{ReducedBridge}}) {
            crowns.steps.at(last).ends = true;
            for (auto& [number, step] : crowns.steps)
                for (auto& way : step.ways)
                    if (way.to == last) way.acts.push_back(Workflow<CrownDesign>::Any(CutScrewAccesses));
        }
        return crowns;
    }();
    return table;
}

CrownDesign Start(const AbutmentDesign& host) {
    CrownDesign crowns;
    crowns.step = Table().steps.begin()->first;
    crowns.jaw = host.jaw;
    crowns.teeth = host.teeth;
    crowns.material = host.material;
    std::vector<xPolyData*> surfaces{host.Mesh(AbutmentWorkflow::Gingiva)};
    for (const auto& [tooth, plan] : host.plans) {
        xMarginLine& margin = crowns.margins[tooth];
        margin.tooth = tooth;
        margin.points = abutments::Sample(plan.profile.controls.back());
        margin.direction = plan.direction;
        crowns.meshes[{CrownWorkflow::Prepared, tooth}] = host.meshes.at({AbutmentWorkflow::Stump, tooth});
        surfaces.push_back(crowns.Mesh(CrownWorkflow::Prepared, tooth));
        if (plan.params.ExtendTube && plan.type == 0)
            crowns.Set(CrownWorkflow::ScrewAccess, tooth, MakeScrewAccess(plan));
    }
    xPolyDataPtr jaw = MakePolyData();
    xMeshLibrary::MergePolys(surfaces, jaw.get(), true, false);
    crowns.Set(Roles::Model, 0, std::move(jaw));
    if (const auto other = host.meshes.find({AbutmentCrowns::Antagonist, 0}); other != host.meshes.end())
        crowns.meshes[other->first] = other->second;
    return crowns;
}

}  // namespace

std::unique_ptr<xReconstruction> AbutmentCrowns::Open(const std::vector<AbutmentDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const AbutmentDesign& host : hosts) start.push_back(std::make_shared<CrownDesign>(Start(host)));
    return Guests::Open<CrownDesign>(Table(), start);
}

namespace {

std::map<int, MeshPtr> BodiesOf(const xReconstruction& crowns, int jaw) {
    std::map<int, MeshPtr> made;
    for (const auto& [part, mesh] : dynamic_cast<const Reconstruction<CrownDesign>&>(crowns).TakeJaw(jaw).meshes)
        if (part.first == CrownWorkflow::Finished) made[part.second] = mesh;
    return made;
}

}  // namespace

std::map<int, MeshPtr> AbutmentCrowns::Finished(const xReconstruction& crowns, int jaw) {
    return BodiesOf(crowns, jaw);
}

std::map<int, MeshPtr> AbutmentCrowns::Layers(const xReconstruction& crowns, int jaw) {
    const xReconstruction& last = crowns.GetCurrent();
    return &last == &crowns ? std::map<int, MeshPtr>() : BodiesOf(last, jaw);
}

void AbutmentCrowns::Register() {
    Guests::Register<CrownDesign>(Table());
}
