#include "VexelCAD/reconstructions/stackedguides/PinHoleModel.h"

#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/stackedguides/StackedActs.h"

std::unique_ptr<xReconstruction> PinHoleModel::Open(const std::vector<StackedGuideDesign>& hosts) {
    WorkflowTable::Designs designs;
    for (const StackedGuideDesign& host : hosts) designs.push_back(std::make_shared<StackedGuideDesign>(host));
    return ModelBuilderWorkflow::SetUp(designs, [](const Design&, ModelBuilderDesign&) {});
}

Status PinHoleModel::Take(StackedGuideDesign& design, Job& job) {
    const MeshPtr made = design.guest->Take().front()->Shared(Roles::Model);
    if (!made) return Fail(Failure::Kind::NotFound, QObject::tr("Invalid model.").toStdString());
    auto open = StackedGuideWorkflow::Drill(design, ToothModel, made.get(), job);
    if (!open) return tl::unexpected(open.error());
    design.Set(ToothModel, 0, std::move(*open));
    return {};
}
