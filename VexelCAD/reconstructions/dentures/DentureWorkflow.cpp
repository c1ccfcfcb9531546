#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"

#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/reconstructions/teeth/TeethLibraryWorkflow.h"

using namespace DentureWorkflow;
using MockupWorkflow::SetUp;
using SetupWorkflow::Body, SetupWorkflow::Gum, SetupWorkflow::OtherJaw, SetupWorkflow::Planned;

namespace {

std::string Tr(const char* text) {
    return QObject::tr(text).toStdString();
}

std::vector<dentures::Tooth> TeethOf(const DentureDesign& design) {
    std::vector<dentures::Tooth> teeth;
    for (SetupWorkflow::NeckLine& line : SetupWorkflow::FindNeckLines(design))
        teeth.push_back({line.tooth, design.Mesh(Body, line.tooth), std::move(line.points),
                         TeethLibraryWorkflow::DirectionOf(design, line.tooth)});
    return teeth;
}

Status NeedBase(DentureDesign& design, Job&) {
    return design.Mesh(Base) ? Status() : Fail(Failure::Kind::BadInput, Tr("Denture bases have to be defined first."));
}

Status AttachGingiva(DentureDesign& design, Job& job) {
    const auto teeth = TeethOf(design);
    if (teeth.empty()) return {};
    return dentures::AddGum(design.Mesh(Base), design.Mesh(Roles::BlockoutSurface), teeth, design, job)
        .map([&](xPolyDataPtr&& whole) { design.Set(Base, 0, std::move(whole)); });
}

Status FinalizeDenture(DentureDesign& design, Job& job) {
    if (const Status base = NeedBase(design, job); !base) return base;
    const auto teeth = TeethOf(design);
    std::optional<xMillingTool> tool;
    if (design.anticipatesMilling)
        tool = {.Diameter = design.toolDiameter, .Roundness = design.flatTool ? 1 - design.flatPercentage / 100 : 1};
    auto made = dentures::Finish(design.Mesh(Base), design.Mesh(Roles::BlockoutSurface), teeth, design, tool, job);
    if (!made) return tl::unexpected(made.error());
    design.Set(Base, 0, std::move(made->base));
    if (!design.ToothReductionCoping) return {};
    for (const dentures::Tooth& tooth : teeth) {
        const auto shortened = made->teeth.find(tooth.number);
        if (shortened == made->teeth.end())
            design.meshes[{DentureWorkflow::Tooth, tooth.number}] = design.Shared(Body, tooth.number);
        else
            design.Set(DentureWorkflow::Tooth, tooth.number, std::move(shortened->second));
    }
    return {};
}

/// Only jaws with chosen teeth get a denture; without any both do.
Result<WorkflowTable::Designs> Start(const WorkflowCase& material) {
    if (!material.lowerJaw || !material.upperJaw)
        return Fail(Failure::Kind::BadInput, Tr("Upper and lower jaws have to be selected."));
    return SetupWorkflow::Begin(material).map([&](const std::vector<SetupDesign>& setups) {
        WorkflowTable::Designs designs;
        for (const SetupDesign& setup : setups) {
            if (setup.teeth.empty() && !material.teeth.empty()) continue;
            const auto own = std::make_shared<DentureDesign>();
            const TBlockoutParams blockout = own->blockout;
            static_cast<SetupDesign&>(*own) = setup;
            own->blockout = blockout;
            own->step = DentureWorkflow::Blockout;
            for (const auto& [tooth, mesh] : MockupWorkflow::FindSetupTeeth(own->jaw, material.setup))
                own->meshes[{SetUp, tooth}] = mesh;
            designs.push_back(own);
        }
        return designs;
    });
}

}  // namespace

// clang-format off
const Workflow<DentureDesign> DentureWorkflow::Table =
    Workflow<DentureDesign>(14, "DentureReconstruction", QT_TR_NOOP("Denture"))
        .use({OtherJaw})
        .step(DentureWorkflow::Blockout, QT_TR_NOOP("Blockout"), "MockupBlockout").makes({Roles::BlockoutSurface})
            .shows({{Roles::Model, 1}, {Roles::BlockoutSurface, 0.6}})
            .next(0, TeethSetup, QT_TR_NOOP("Next Step"), {::Blockout::Need<DentureDesign>})
        .step(TeethSetup, QT_TR_NOOP("Teeth Landmark"), "MockupLandmarks").shows({{Roles::Model, 1}, {Planned, 1}, {SetUp, 0}})
            .next(0, TeethPlacement, QT_TR_NOOP("Teeth From Library"), {SetupWorkflow::KeepScan, MockupWorkflow::StandLibrary})
            .next(1, TeethPlacement, QT_TR_NOOP("Teeth From Planner"), {SetupWorkflow::KeepScan, MockupWorkflow::StandTeeth(Planned)})
                .when(MockupWorkflow::Has(Planned))
            .next(2, TeethPlacement, QT_TR_NOOP("Teeth From Smile Setup"), {SetupWorkflow::KeepScan, MockupWorkflow::StandTeeth(SetUp)})
                .when(MockupWorkflow::Has(SetUp))
        .step(TeethPlacement, QT_TR_NOOP("Teeth Placement"), "MockupPlacement")
            .makes({Body, Gum, SetupWorkflow::ReferencePlane, SetupWorkflow::ReferenceLine})
            .shows({{Gum, 1}, {Body, 1}, {SetupWorkflow::ReferencePlane, 0.4}, {SetupWorkflow::ReferenceLine, 1}})
            .next(0, DentureBase, QT_TR_NOOP("Fully Anatomical"))
        .step(DentureBase, QT_TR_NOOP("Denture Base"), "DentureBase").makes({Base})
            .shows({{Roles::BlockoutSurface, 1}, {Base, 1}, {Body, 0.5}})
            .next(0, InsertDirection, QT_TR_NOOP("Next Step"), {NeedBase})
        .step(InsertDirection, QT_TR_NOOP("Teeth Insert Direction"), "TeethLibraryInsertDirections").shows({{Base, 1}, {Body, 1}})
            .next(0, GingivalAttachments, QT_TR_NOOP("Next Step"))
        .step(GingivalAttachments, QT_TR_NOOP("Gingival Attachment"), "TeethLibraryGingivalAttachments").shows({{Base, 1}, {Body, 1}})
            .next(0, Gingiva, QT_TR_NOOP("Next Step"), {AttachGingiva})
        .step(Gingiva, QT_TR_NOOP("Gingiva Wax Sculpt"), "DentureGingiva").shows({{Base, 1}, {Body, 1}})
            .next(0, Finalize, QT_TR_NOOP("Next Step"))
        .step(Finalize, QT_TR_NOOP("Finalize"), "DentureFinalize").shows({{Base, 1}, {Body, 1}})
            .next(0, FinalizedRegular, QT_TR_NOOP("Regular Denture"), {FinalizeDenture})
        .step(FinalizedRegular, QT_TR_NOOP("Regular Denture"), "DentureFinalized").makes({DentureWorkflow::Tooth})
            .shows({{Base, 1}, {DentureWorkflow::Tooth, 1}});
// clang-format on

std::vector<DentureDesign> DentureWorkflow::Take(const xReconstruction& workflow) {
    std::vector<DentureDesign> own;
    for (const auto& design : workflow.Take()) own.push_back(static_cast<const DentureDesign&>(*design));
    return own;
}

DentureDesign DentureWorkflow::TakeJaw(const xReconstruction& workflow, int jaw) {
    for (DentureDesign& design : Take(workflow))
        if (design.jaw == jaw) return std::move(design);
    return {};
}

Status DentureWorkflow::Change(xReconstruction& workflow, const QString& what, const Act<DentureDesign>& act) {
    return workflow.Change(what, {Workflow<DentureDesign>::Any(act)});
}

Act<DentureDesign> DentureWorkflow::MakeBase(int jaw, const TDentureParams& shape, std::vector<ml::vec3f> contour,
                                             std::vector<ml::vec3f> path) {
    return [=](DentureDesign& design, Job& job) -> Status {
        if (design.jaw != jaw) return {};
        static_cast<TDentureParams&>(design) = shape;
        design.contour = contour;
        return dentures::MakeBase(design.Mesh(Roles::BlockoutSurface), nullptr, {{path}}, shape, job)
            .map([&](xPolyDataPtr&& base) { design.Set(Base, 0, std::move(base)); });
    };
}

Act<DentureDesign> DentureWorkflow::DeleteBase(int jaw) {
    return [jaw](DentureDesign& design, Job&) -> Status {
        if (design.jaw == jaw) design.meshes.erase({Base, 0});
        return {};
    };
}

void DentureWorkflow::Register() {
    Workflows::Register({&Table, Start, "Denture",
                         QT_TR_NOOP("<b>TEETH LIBRARY</b> workflow that includes:<ul><li>Denture based on teeth "
                                    "library</ul>"),
                         [](const WorkflowTable& table) -> std::unique_ptr<xReconstruction> {
                             return std::make_unique<Reconstruction<SetupDesign>>(table);
                         }});
}
