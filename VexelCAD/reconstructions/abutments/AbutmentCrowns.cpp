#include "VexelCAD/reconstructions/abutments/AbutmentCrowns.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"

namespace {

/// They end with the closed crowns and bridges: the abutments' workflow goes on from there.
const WorkflowTable& Table() {
    static const WorkflowTable table = [] {
        WorkflowTable crowns = CrownWorkflow::Table;
        crowns.type = 8;
        crowns.element = "CrownBridgeAbutmentReconstruction";
        using namespace CrownWorkflow;
        std::erase_if(crowns.steps.at(Modelation).ways, [](const auto& way) { return way.to == Shrink; });
        for (const int last : {MergedBridge, ConnectedBridge})
            if (const auto step = crowns.steps.find(last); step != crowns.steps.end()) step->second.ways.clear();
        return crowns;
    }();
    return table;
}

CrownDesign Start(const AbutmentDesign& host) {
    CrownDesign crowns;
    crowns.step = CrownWorkflow::InsideParts;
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
    auto crowns = std::make_unique<Reconstruction<CrownDesign>>(Table());
    crowns->SetId(xDocument::GetInstance()->GetFirstAvailableReconstructionId());
    std::vector<CrownDesign> start;
    for (const AbutmentDesign& host : hosts) start.push_back(Start(host));
    crowns->Begin(start);
    return crowns;
}

std::map<int, MeshPtr> AbutmentCrowns::Finished(const xReconstruction& crowns, int jaw) {
    std::map<int, MeshPtr> made;
    for (const auto& [part, mesh] : dynamic_cast<const Reconstruction<CrownDesign>&>(crowns).TakeJaw(jaw).meshes)
        if (part.first == CrownWorkflow::Finished) made[part.second] = mesh;
    return made;
}

void AbutmentCrowns::Register() {
    DocumentClasses::RegisterReconstruction(Table().element,
                                            [] { return std::make_unique<Reconstruction<CrownDesign>>(Table()); });
}
