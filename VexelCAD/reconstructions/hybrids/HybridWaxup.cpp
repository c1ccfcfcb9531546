#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"

#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/hybrids/SplitBar.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace HybridWaxup;
using namespace HybridTeeth;
using WaxupWorkflow::Waxup;

namespace {

Status NeedWaxup(CrownDesign& design, Job&) {
    if (design.Mesh(Waxup)) return {};
    return Fail(Failure::Kind::BadInput, QObject::tr("Waxup has to be selected first.").toStdString());
}

Status TakeDigitalWaxup(CrownDesign& design, Job& job) {
    const auto& guest = dynamic_cast<const Reconstruction<SetupDesign>&>(*design.guest);
    if (xPolyDataPtr made = ::DigitalWaxup::TakeOutside(guest.TakeJaw(design.jaw)))
        design.Set(Waxup, 0, std::move(made));
    return NeedWaxup(design, job);
}

bool HasWaxup(const Design& design) {
    return design.Mesh(Waxup);
}

}  // namespace

const WorkflowTable& HybridWaxup::Table() {
    static const WorkflowTable table = [] {
        const auto any = &Workflow<CrownDesign>::Any;
        WorkflowTable own = MakeTable({38,
                                       "HybridWaxupReconstruction",
                                       QT_TR_NOOP("Waxup Crown & Bridge"),
                                       "HWOpposingReconstructionsMap",
                                       &DesignKind::Of<HybridDesign>(),
                                       Row::Waxup | Row::Mixed,
                                       {{&Steps::ScanBodies, RegisterScanAbutments},
                                        {&Steps::BottomMargins, SupportBottoms},
                                        {&Steps::GumProfiles, EmergenceProfiles},
                                        {&Steps::Modelation, Modelation},
                                        {&Steps::ScrewAccesses, ScrewAccesses},
                                        {&Steps::Anatomical, ScrewAccessBridgeFromMergedCrowns},
                                        {&Steps::Shrink, Shrink},
                                        {&Steps::ShrunkCrowns, ShrunkCrowns},
                                        {&Steps::MillingDirection, MillingDirection},
                                        {&Steps::MillingSubtraction, MillingSubtraction},
                                        {&Steps::MillingEnd, Finished},
                                        {&Steps::Overpress, Overpress},
                                        {&Steps::Abutments, ParametricAbutments},
                                        {&Steps::AbutmentNotches, AbutmentNotch},
                                        {&Steps::FinishedAbutments, AbutmentOnlyFreeForm},
                                        {&Steps::CrownsOnAbutments, CrownBridgeAbutments},
                                        {&Steps::ModelSetup, ModelBuilder}},
                                       {{&Steps::Modelation, QT_TR_NOOP("Modelation")}}});
        own.waxes = true;
        SplitBar::AddStep(own, ScrewAccesses, SplitBarMargin);

        const StepNumbers steps{TeethAssignment, MarginLines, RegisterScanAbutments, CrownBottoms, SupportBottoms};
        AddSteps(own, steps,
                 {{0, WaxupEdit, QT_TR_NOOP("Waxup"), {}, HasWaxup},
                  {1, HybridWaxup::DigitalWaxup, QT_TR_NOOP("Digital Waxup"), {}, {}},
                  {2, ModelBuilder, QT_TR_NOOP("Model Setup"), {}, {}}});
        auto& digital = own.steps[HybridWaxup::DigitalWaxup];
        digital.title = QT_TR_NOOP("Digital Waxup");
        digital.guest = ::DigitalWaxup::Open;
        digital.ways = {{0, WaxupEdit, QT_TR_NOOP("Next Step"), {any(TakeDigitalWaxup)}, {}}};
        auto& edit = own.steps[WaxupEdit];
        edit.title = QT_TR_NOOP("Waxup Edit");
        edit.panel = "WaxupEdit";
        edit.shows = {{Roles::Model, 0.5}, {Waxup, 1}};
        edit.ways = ToInsides(steps, QT_TR_NOOP("Next Step"), {any(NeedWaxup)});
        return own;
    }();
    return table;
}

const WorkflowTable& HybridWaxup::StructureTable() {
    static const WorkflowTable table = [] {
        WorkflowTable own = Table();
        own.type = 51;
        own.element = "ScannedStructureReconstruction";
        own.name = QT_TR_NOOP("Overdenture On Scanned Structure");
        return own;
    }();
    return table;
}

void HybridWaxup::Register() {
    SplitBar::Register();
    const auto add = [](const WorkflowTable& table, const char* group, const char* about) {
        Workflows::Register(
            {&table,
             [](const WorkflowCase& material) {
                 return Begin(material, TeethAssignment).map([&](WorkflowTable::Designs designs) {
                     for (const auto& design : designs)
                         if (const MeshPtr waxup = WaxupWorkflow::WaxupOf(material, design->jaw, designs.size()))
                             design->meshes[{Waxup, 0}] = waxup;
                     return designs;
                 });
             },
             group, about, [](const WorkflowTable& t) { return std::make_unique<Reconstruction<CrownDesign>>(t); }});
    };
    add(Table(), "CrownBridge",
        QT_TR_NOOP("<b>WAXUP BASED</b> workflow that includes:<ul><li>Fully anatomical and reduced Crowns & Bridges "
                   "reconstructions based on<ul><li>Natural preps<li>Implant libraries (scanbodies)<li>Scanned TiBase "
                   "placed in mouth (implants without scanbodies)</ul><li>Custom abutments with direct connection or "
                   "glued on TiBase</ul>"));
    add(StructureTable(), "Overdenture",
        QT_TR_NOOP("<b>WAXUP BASED</b> workflow that includes:<ul><li>Overdentures on bars and telescopes that were "
                   "scanned in the mouth or on the model</ul>"));
}
