#include "VexelCAD/reconstructions/sandbox/SandboxWorkflow.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/engine/FindUndercutDirection.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/models/ModelBuilderWorkflow.h"
#include "VexelCAD/reconstructions/sandbox/ConnectorsWorkflow.h"
#include "VexelCAD/reconstructions/sandbox/SplittingWorkflow.h"

using Roles::BlockoutSurface;
using Roles::Model;
using namespace SandboxWorkflow;

namespace {

using Hosts = std::vector<SandboxDesign>;

// clang-format off
const Workflow<SandboxBlockoutDesign> Undercuts =
    Workflow<SandboxBlockoutDesign>(-1, "SandboxBlockoutReconstruction", QT_TR_NOOP("Blockout"))
        .step(0, QT_TR_NOOP("Blockout"), "SandboxBlockout").makes({BlockoutSurface})
            .shows({{Model, 1}, {BlockoutSurface, 1}});
// clang-format on

xMeshLabel* FindChosen(const SandboxDesign& host) {
    return host.chosen.empty() ? nullptr : xDocument::GetInstance()->GetMeshLabelById(host.chosen[0]);
}

/// A copy of the chosen object, for a guest that makes something else of it.
template <class D>
void Take(const xMeshLabel* object, D& design) {
    if (!object) return;
    design.jaw = object->GetMaxilla() ? xDocument::Maxilla : xDocument::Mandible;
    design.meshes[{Model, 0}] = PatientMesh(*object);
}

std::unique_ptr<xReconstruction> OpenBlockout(const Hosts& hosts) {
    const auto design = std::make_shared<SandboxBlockoutDesign>();
    if (const xMeshLabel* const object = FindChosen(hosts[0])) {
        Take(object, *design);
        design->up = FindUndercutDirection(*design->Mesh(Model), object->GetMaxilla());
        design->source = object->GetDisplayText();
    }
    return Guests::Open<SandboxBlockoutDesign>(Undercuts, {design});
}

std::unique_ptr<xReconstruction> OpenModel(const Hosts& hosts) {
    const auto scan = std::make_shared<Design>();
    scan->meshes[{Model, 0}] = nullptr;
    Take(FindChosen(hosts[0]), *scan);
    constexpr Role source{"SourceScanId", TCADObjectType::Model, "Imported"};
    return ModelBuilderWorkflow::SetUp({scan}, [&](const Design&, ModelBuilderDesign& model) {
        if (!hosts[0].chosen.empty()) model.used[{source, 0}] = hosts[0].chosen[0];
    });
}

/// `count`: of objects.
Act<SandboxDesign> Needs(std::size_t count) {
    return [count](SandboxDesign& design, Job&) -> Status {
        if (design.chosen.size() >= count) return {};
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("Choose %n object(s) first.", nullptr, static_cast<int>(count)).toStdString());
    };
}

Status NeedPiece(SandboxDesign& design, Job&) {
    const auto* const splitting = dynamic_cast<const Reconstruction<ModelBuilderDesign>*>(design.guest);
    for (const ModelBuilderDesign& own : splitting ? splitting->Take() : std::vector<ModelBuilderDesign>())
        for (const auto& [part, mesh] : own.meshes)
            if (part.first == SplittingWorkflow::Piece) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Subtract a slot first.").toStdString());
}

Result<std::vector<SandboxDesign>> Begin(const WorkflowCase&) {
    return std::vector(1, SandboxDesign());
}

constexpr auto End = QT_TR_NOOP("End Tool");

}  // namespace

QString SandboxBlockoutDesign::NameOf(const Part& part) const {
    return part.first == BlockoutSurface ? source + ' ' + QObject::tr("Blockout") : QString();
}

// clang-format off
const Workflow<SandboxDesign> SandboxWorkflow::Table =
    Workflow<SandboxDesign>(32, "SandboxReconstruction", QT_TR_NOOP("SandBox"))
        .step(Hub, QT_TR_NOOP("SandBox™"), "Sandbox").hub()
            .next(Primitives, Primitives, QT_TR_NOOP("Geometric Primitives"))
            .next(CustomBar, CustomBar, QT_TR_NOOP("Custom Bar"))
            .next(CreateModel, CreateModel, QT_TR_NOOP("Model From Scan"), {Needs(1)})
            .next(Contouring, Contouring, QT_TR_NOOP("Volume From Manual Contours"))
            .next(BlockoutStep, BlockoutStep, QT_TR_NOOP("Blockout Surface"), {Needs(1)})
            .next(CrownRootMerge, CrownRootMerge, QT_TR_NOOP("Crown and Root Merging"))
            .next(MergeTeeth, MergeTeeth, QT_TR_NOOP("Merge Teeth"))
            .next(Boolean, Boolean, QT_TR_NOOP("Boolean Operations"))
            .next(VolumeSplitting, VolumeSplitting, QT_TR_NOOP("Volume Splitting"), {Needs(1)})
            .next(Connectors, Connectors, QT_TR_NOOP("Add Connectors"), {Needs(2)})
            .next(EditObject, EditObject, QT_TR_NOOP("Edit Object"))
            .next(EditAsVolume, EditAsVolume, QT_TR_NOOP("Edit STL As Volume"))
            .next(Alignment, Alignment, QT_TR_NOOP("Object Placement"))
            .next(Text, Text, QT_TR_NOOP("Add Text"))
        .step(Boolean, QT_TR_NOOP("Boolean Operations"), "SandboxBoolean").next(0, Hub, End)
        .step(CrownRootMerge, QT_TR_NOOP("Crown and Root Merge"), "SandboxCrownRootMerge").next(0, Hub, End)
        .step(Primitives, QT_TR_NOOP("Geometric Primitives"), "SandboxPrimitives").next(0, Hub, End)
        .step(BlockoutStep, QT_TR_NOOP("Blockout"), "").guest(OpenBlockout).leaves({BlockoutSurface}).next(0, Hub, End)
        .step(Text, QT_TR_NOOP("Text"), "SandboxText").next(0, Hub, End)
        .step(Alignment, QT_TR_NOOP("Alignment"), "SandboxAlignment").next(0, Hub, End)
        .step(MergeTeeth, QT_TR_NOOP("Merge Teeth"), "SandboxMergeTeeth").next(0, Hub, End)
        .step(VolumeSplitting, QT_TR_NOOP("Volume Splitting"), "")
            .guest([](const Hosts& hosts) { return SplittingWorkflow::Open(hosts[0].chosen); })
            .leaves({SplittingWorkflow::Rest, SplittingWorkflow::Piece}).next(0, Hub, End, {NeedPiece})
        .step(CreateModel, QT_TR_NOOP("Create Model"), "").guest(OpenModel)
            .leaves({Model, ModelBuilderWorkflow::Die, ModelBuilderWorkflow::Replica, ModelBuilderWorkflow::Gingiva,
                     ModelBuilderWorkflow::Fixation, ModelBuilderWorkflow::OcclusorPart}).next(0, Hub, End)
        .step(EditObject, QT_TR_NOOP("Edit Object"), "SandboxEdit").next(0, Hub, End)
        .step(CustomBar, QT_TR_NOOP("Custom Bar"), "SandboxBar").next(0, Hub, End)
        .step(Contouring, QT_TR_NOOP("Contouring"), "SandboxContouring").next(0, Hub, End)
        .step(EditAsVolume, QT_TR_NOOP("Free Form Modeling"), "SandboxVolumes").next(0, Hub, End)
        .step(Connectors, QT_TR_NOOP("Connectors"), "")
            .guest([](const Hosts& hosts) { return ConnectorsWorkflow::Open(hosts[0].chosen); })
            .leaves({ConnectorsWorkflow::Merged}).next(0, Hub, End);
// clang-format on

Act<SandboxDesign> SandboxWorkflow::Choose(const std::vector<int>& objects) {
    return [=](SandboxDesign& design, Job&) -> Status { return design.chosen = objects, Status(); };
}

void SandboxWorkflow::Register() {
    Guests::Register<SandboxBlockoutDesign>(Undercuts);
    Guests::Register<ConnectorsDesign>(ConnectorsWorkflow::Table);
    Guests::Register<ModelBuilderDesign>(SplittingWorkflow::Table);
    Workflows::Register<SandboxDesign>(
        Table, "Sandbox",
        QT_TR_NOOP("<b>Requirements:<ul><li>Any objects, from files, from the plan or from other "
                   "reconstructions</ul>"),
        Begin);
}
