#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"

#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/bridges/Bridge.h"
#include "VexelCAD/library/bridges/Cuts.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/mesh/concat.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/models/ModelWorkflow.h"

using namespace SetupWorkflow;
using namespace MockupWorkflow;

Act<SetupDesign> MockupWorkflow::StandTeeth(const Role& from) {
    return [from](SetupDesign& design, Job&) -> Status {
        for (const auto& [part, mesh] : std::map(design.meshes)) {
            if (!(part.first == from)) continue;
            design.meshes[{Body, part.second}] = mesh;
            design.teeth[part.second];
        }
        return {};
    };
}

Status MockupWorkflow::StandLibrary(SetupDesign& design, Job& job) {
    SetupDesign bare = design;
    std::erase_if(bare.meshes, [](const auto& own) { return own.first.first == Planned; });
    if (Status stood = StandMarked(bare, job); !stood) return stood;
    design.teeth = bare.teeth;
    for (const auto& [part, mesh] : bare.meshes)
        if (part.first == Body) design.meshes[part] = mesh;
    return {};
}

std::function<bool(const SetupDesign&)> MockupWorkflow::Has(const Role& role) {
    return [role](const SetupDesign& design) {
        return std::ranges::any_of(design.meshes, [&](const auto& own) { return own.first.first == role; });
    };
}

namespace {

/// Neighbours only touch. Where no bar fits between them they stay apart, and the user is told.
Status JoinTeeth(SetupDesign& design, Job& job) {
    QStringList apart;
    const std::vector<int> row = TeethOf(design);
    if (row.empty()) return {};
    std::vector<xPolyData*> bodies;
    std::vector<xPolyDataPtr> bars;
    for (std::size_t i = 0; i < row.size(); ++i) {
        xPolyData* const tooth = design.Mesh(Body, row[i]);
        bodies.push_back(tooth);
        if (i == 0 || teeth::OrderOf(row[i]) - teeth::OrderOf(row[i - 1]) > 1) continue;
        if (job.IsCancelled()) return Cancelled();
        const auto bar = bridges::FindConnector(bodies[i - 1], tooth, ml::vec3f(design.up), {});
        auto made = bar ? bridges::MakeConnector(*bar, bodies[i - 1], tooth)
                        : Result<bridges::ConnectorBody>(tl::unexpected(bar.error()));
        if (made)
            bars.push_back(std::move(made->body));
        else
            apart << ToothText(row[i - 1]) + '-' + ToothText(row[i]);
    }
    design.remarks =
        apart.isEmpty()
            ? QString()
            : QObject::tr("No connector fits between these teeth. They stay apart: %1").arg(apart.join(", "));
    for (const xPolyDataPtr& bar : bars) bodies.push_back(bar.get());
    return UniteAll(bodies, job).map([&](xPolyDataPtr&& merged) { design.Set(Merged, 0, std::move(merged)); });
}

Status TakeOffJaw(SetupDesign& design, Job& job) {
    xPolyData* const merged = design.Mesh(Merged);
    if (!merged) return {};
    if (const Status jaw = ::Blockout::Need(design, job); !jaw) return jaw;
    xPolyDataPtr body = MakePolyData();
    body->DeepCopy(merged);
    constexpr double Crumb = 0.05;
    const std::string step = QObject::tr("Anatomy Only").toStdString();
    return SolidChain(std::move(body), 2, job)
        .Subtract(step, design.Mesh(Roles::BlockoutSurface))
        .DropSmall(step, Crumb)
        .Take()
        .map([&](xPolyDataPtr&& rest) { design.Set(Overlay, 0, std::move(rest)); });
}

std::unique_ptr<xReconstruction> OpenModel(const std::vector<SetupDesign>& hosts) {
    WorkflowTable::Designs start;
    for (const SetupDesign& host : hosts) {
        if (!host.Mesh(Merged)) continue;
        const auto own = std::make_shared<ModelDesign>();
        own->step = 1;
        own->jaw = host.jaw;
        own->meshes[{Roles::Model, 0}] = host.meshes.at({Roles::Model, 0});
        ModelWorkflow::TakeRemembered(*own);
        start.push_back(own);
    }
    return Guests::Open<ModelDesign>(ModelWorkflow::Table, start);
}

Status PutOnModel(SetupDesign& design, Job& job) {
    xPolyData* const merged = design.Mesh(Merged);
    if (!merged) return {};
    const ModelDesign own = dynamic_cast<const Reconstruction<ModelDesign>&>(*design.guest).TakeJaw(design.jaw);
    xPolyDataPtr body = MakePolyData();
    body->DeepCopy(own.Mesh(Roles::Model));
    return SolidChain(std::move(body), 1, job)
        .Unite(QObject::tr("Mock-up").toStdString(), merged)
        .Take()
        .map([&](xPolyDataPtr&& model) { design.Set(PrintedModel, 0, std::move(model)); });
}

Result<std::vector<SetupDesign>> Start(const WorkflowCase& material) {
    return SetupWorkflow::Begin(material).map([&](std::vector<SetupDesign> designs) {
        for (SetupDesign& design : designs) {
            design.step = MockupWorkflow::Blockout;
            for (const auto& [tooth, mesh] : FindSetupTeeth(design.jaw, material.setup))
                design.meshes[{SetUp, tooth}] = mesh;
        }
        return designs;
    });
}

}  // namespace

// clang-format off
const Workflow<SetupDesign> MockupWorkflow::Table =
    Workflow<SetupDesign>(45, "DSDMockupReconstruction", QT_TR_NOOP("Mock-up"), "DSDWOpposingReconstructionsMap")
        .use({OtherJaw})
        .step(MockupWorkflow::Blockout, QT_TR_NOOP("Blockout"), "MockupBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 0.6}})
            .next(0, Landmarks, QT_TR_NOOP("Next Step"), {::Blockout::Need<SetupDesign>})
        .step(Landmarks, QT_TR_NOOP("Teeth Landmark"), "MockupLandmarks").shows({{Roles::Model, 1}, {Planned, 1}, {SetUp, 0}})
            .next(0, Placement, QT_TR_NOOP("Teeth From Library"), {KeepScan, StandLibrary})
            .next(1, Placement, QT_TR_NOOP("Teeth From Planner"), {KeepScan, StandTeeth(Planned)}).when(Has(Planned))
            .next(2, Placement, QT_TR_NOOP("Teeth From Smile Setup"), {KeepScan, StandTeeth(SetUp)}).when(Has(SetUp))
        .step(Placement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement").makes({Body, Gum, ReferencePlane, ReferenceLine})
            .shows({{Gum, 1}, {Body, 1}, {ReferencePlane, 0.4}, {ReferenceLine, 1}})
            .next(0, Modelation, QT_TR_NOOP("Modelation"), {JoinTeeth})
        .step(Modelation, QT_TR_NOOP("Modelation"), "MockupModelation").makes({Merged})
            .shows({{Gum, 1}, {Merged, 1}})
            .next(0, Anatomy, QT_TR_NOOP("Anatomy Only"), {TakeOffJaw}).when(Has(Merged))
            .next(1, ModelShape, QT_TR_NOOP("Model")).when(Has(Merged))
        .step(Anatomy, QT_TR_NOOP("Free Form Modeling"), "MockupAnatomy").makes({Overlay}).shows({{Overlay, 1}, {Gum, 1}})
        .step(ModelShape, QT_TR_NOOP("Model"), "").shows({{Merged, 1}}).guest(OpenModel)
            .next(0, Model, QT_TR_NOOP("Next Step"), {PutOnModel})
        .step(Model, QT_TR_NOOP("Free Form Modeling"), "MockupModel").makes({PrintedModel}).shows({{PrintedModel, 1}});
// clang-format on

std::vector<int> MockupWorkflow::TeethOf(const SetupDesign& design) {
    std::vector<int> row;
    for (const auto& [part, mesh] : design.meshes)
        if (part.first == Body) row.push_back(part.second);
    std::ranges::sort(row, {}, teeth::OrderOf);
    return row;
}

Act<SetupDesign> MockupWorkflow::CutOcclusal(float offset, float roundness, std::shared_ptr<int> jaws) {
    return [=](SetupDesign& design, Job& job) -> Status {
        xPolyData* const merged = design.Mesh(Merged);
        if (!merged || !design.Mesh(OtherJaw)) return {};
        // A cut leaves one piece, and teeth that stand apart are several.
        std::vector<xPolyDataPtr> pieces;
        xMeshLibrary::ExtractMeshes(merged, pieces, false);
        bool any = false;
        for (xPolyDataPtr& piece : pieces) {
            auto cut = bridges::CutAtSurface({piece.get(), nullptr, ml::vec3f(design.up)}, design.Mesh(OtherJaw), true,
                                             offset, roundness, job);
            if (!cut) return tl::unexpected(cut.error());
            if (!*cut) continue;
            piece = std::move(**cut);
            any = true;
        }
        if (!any) return {};
        ++*jaws;
        std::vector<vtkPolyData*> all;
        for (const xPolyDataPtr& piece : pieces) all.push_back(piece.get());
        xPolyDataPtr rest = MakePolyData();
        ml::vtk::poly::concat(all, rest.get(), false);
        design.Set(Merged, 0, std::move(rest));
        return {};
    };
}

std::vector<const xReconstruction*> MockupWorkflow::FindSetups() {
    std::vector<const xReconstruction*> setups;
    if (const xDocument* const document = xDocument::GetInstance())
        for (const auto& any : document->GetReconstructions())
            if (const auto* const setup = dynamic_cast<const Reconstruction<SetupDesign>*>(any.get());
                setup && &setup->GetTable() == &SetupWorkflow::Table && std::ranges::any_of(setup->Take(), Has(Body)))
                setups.insert(setups.begin(), setup);
    return setups;
}

std::map<int, MeshPtr> MockupWorkflow::FindSetupTeeth(int jaw, std::optional<int> wanted) {
    std::map<int, MeshPtr> teeth;
    for (const xReconstruction* const setup : FindSetups()) {
        if (!teeth.empty() || (wanted && setup->GetId() != *wanted)) continue;
        for (const auto& [part, mesh] : static_cast<const Reconstruction<SetupDesign>*>(setup)->TakeJaw(jaw).meshes) {
            if (!(part.first == Body)) continue;
            xPolyDataPtr tooth = MakePolyData();
            tooth->DeepCopy(mesh.get());
            teeth[part.second] = std::move(tooth);
        }
    }
    return teeth;
}

void MockupWorkflow::Register() {
    Workflows::Register<SetupDesign>(
        Table, "SmileSetup",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation"
                   "<li>For a smile, pictures of the patient, matched to it</ul>"),
        Start);
}
