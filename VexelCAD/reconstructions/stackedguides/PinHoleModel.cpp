/*
 * Hands the mesh chosen with SetScan to a separate model workflow and brings its result back with
 * holes cut into it. Open gives each host's mesh to a new model design as its model, and leaves
 * that empty where none was chosen. Take needs design.guest to hold that workflow.
 */
#include "VexelCAD/reconstructions/stackedguides/PinHoleModel.h"

#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

Act<StackedGuideDesign> PinHoleModel::SetScan(const MeshPtr& scan) {
    return [=](StackedGuideDesign& design, Job&) -> Status {
        design.meshes[{Scan, 0}] = scan;
        return {};
    };
}

std::unique_ptr<xReconstruction> PinHoleModel::Open(const std::vector<StackedGuideDesign>& hosts) {
    WorkflowTable::Designs designs;
    for (const StackedGuideDesign& host : hosts) designs.push_back(std::make_shared<StackedGuideDesign>(host));
    return ModelBuilderWorkflow::SetUp(designs, [](const Design& host, ModelBuilderDesign& model) {
        if (const MeshPtr chosen = host.Shared(Scan)) model.meshes[{Roles::Model, 0}] = chosen;
    });
}

Status PinHoleModel::Take(StackedGuideDesign& design, Job& job) {
    const MeshPtr made = design.guest->Take().front()->Shared(Roles::Model);
    if (!made) return Fail(Failure::Kind::NotFound, QObject::tr("Invalid model.").toStdString());
    // Drill picks the holes by the role it is given, which is why ToothModel is named before such
    // a mesh exists.
    auto open = StackedGuideWorkflow::Drill(design, ToothModel, made.get(), job);
    if (!open) return tl::unexpected(open.error());
    design.Set(ToothModel, 0, std::move(*open));
    return {};
}
