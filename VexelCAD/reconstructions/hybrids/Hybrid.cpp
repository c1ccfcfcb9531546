#include "VexelCAD/reconstructions/hybrids/Hybrid.h"

#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/digitalwaxups/DigitalWaxup.h"
#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/StepTeeth.h"

using namespace Hybrid;
using namespace HybridTeeth;
using CrownWorkflow::Crown;

namespace {

/// Where the teeth are marked in the scan, and arranged.
const WorkflowTable& SetupTable() {
    static const WorkflowTable table = [] {
        WorkflowTable own = DigitalWaxup::Table.Renumbered(
            {{DigitalWaxup::Landmarks, DigitalWaxup::Landmarks}, {DigitalWaxup::Placement, DigitalWaxup::Placement}});
        own.element = "HybridTeethSetup";
        own.name = QT_TR_NOOP("Teeth Placement");
        own.jaws = "HybridTeethSetupJaws";
        return own;
    }();
    return table;
}

/// Scan bodies can only be taken out of the scans once it is known which teeth stand on implants.
std::unique_ptr<xReconstruction> OpenSetup(const WorkflowTable::Designs& hosts) {
    const auto isScannedApart = [](const auto& host) { return host->Mesh(Roles::JawScan); };
    const bool mayMeet = hosts.size() > 1 && !std::ranges::all_of(hosts, isScannedApart);
    return DigitalWaxup::OpenPart(
        SetupTable(), hosts,
        mayMeet ? QObject::tr("Where the other jaw was scanned with scan bodies, new teeth may stand against these. "
                              "Place such teeth by their neighbours.")
                : QString());
}

/// Those that were placed beside the chosen ones get crowns, too.
Status TakeTeeth(CrownDesign& design, Job& job) {
    const SetupDesign placed = dynamic_cast<const Reconstruction<SetupDesign>&>(*design.guest).TakeJaw(design.jaw);
    for (const int tooth : DigitalWaxup::TeethOf(placed)) {
        if (!design.teeth.count(tooth))
            if (Status added = HybridTeeth::Set({tooth}, ToothKind::Cemented)(design, job); !added) return added;
        xPolyDataPtr crown = MakePolyData();
        crown->DeepCopy(placed.Mesh(SetupWorkflow::Body, tooth));
        design.Set(Crown, tooth, std::move(crown));
    }
    QStringList missing;
    for (const int tooth : CrownWorkflow::Without(design, design.Restored(), Crown)) missing << ToothText(tooth);
    if (missing.isEmpty()) return {};
    return Fail(Failure::Kind::BadInput,
                QObject::tr("These teeth haven't been placed yet: %1").arg(missing.join(", ")).toStdString());
}

}  // namespace

const WorkflowTable& Hybrid::Table() {
    static const WorkflowTable table = [] {
        const auto any = &Workflow<CrownDesign>::Any;
        WorkflowTable own = MakeTable(
            {34,
             "HybridReconstruction",
             QT_TR_NOOP("Library Crown & Bridge"),
             "HOpposingReconstructionsMap",
             &DesignKind::Of<HybridDesign>(),
             Row::Mixed,
             {{&Steps::ScanBodies, RegisterScanAbutments},
              {&Steps::BottomMargins, SupportBottoms},
              {&Steps::GumProfiles, EmergenceProfiles},
              {&Steps::Modelation, Modelation},
              {&Steps::ScrewAccesses, ScrewAccesses},
              {&Steps::Anatomical, ScrewAccessBridgeFromMergedCrowns},
              {&Steps::Connectors, Connectors},
              {&Steps::ConnectedBridge, Bridge},
              {&Steps::Shrink, Shrink},
              {&Steps::ShrinkConnectors, ShrinkingConnectors},
              {&Steps::ShrunkBridge, ShrunkBridge},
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
             {{&Steps::Modelation, QT_TR_NOOP("Modelation")}, {&Steps::Anatomical, QT_TR_NOOP("Anatomical Crowns")}}});
        auto& setup = own.steps[TeethLandmarks];
        setup.title = QT_TR_NOOP("Teeth Landmark");
        setup.guest = OpenSetup;
        setup.ways = {{0, TeethAssignment, QT_TR_NOOP("Next Step"), {any(TakeTeeth)}, {}}};
        const StepNumbers steps{TeethAssignment, MarginLines, RegisterScanAbutments, CrownBottoms, SupportBottoms};
        std::vector<WorkflowTable::Way> next =
            ToInsides(steps, QT_TR_NOOP("Regular Bridge"), {any(ScanAbutmentWorkflow::TakeShapes)});
        next.push_back({1, ModelBuilder, QT_TR_NOOP("Model Setup"), {}, {}});
        AddSteps(own, steps, next);
        own.steps.at(TeethAssignment).shows[Crown] = 1;
        return own;
    }();
    return table;
}

void Hybrid::Register() {
    StepTeeth::Register(*Table().kind, IsAbout);
    Guests::Register<SetupDesign>(SetupTable());
    Workflows::Register(
        {&Table(), [](const WorkflowCase& material) { return Begin(material, TeethLandmarks); }, "CrownBridge",
         QT_TR_NOOP(
             "<b>TEETH LIBRARY BASED</b> workflow that includes:<ul><li>Fully anatomical and reduced Crowns & "
             "Bridges reconstructions based on<ul><li>Natural preps<li>Implant libraries (scanbodies)<li>Scanned "
             "TiBase placed in mouth (implants without scanbodies)</ul><li>Custom abutments with direct "
             "connection or glued on TiBase</ul>"),
         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<CrownDesign>>(t); }});
}
