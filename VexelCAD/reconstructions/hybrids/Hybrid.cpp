/*
 * Builds crowns and bridges from library teeth by putting a tooth setup in front of the usual
 * steps for mixed teeth. The setup is a guest: it opens on the designs of the jaws, the user
 * places teeth in it, and on the way to the assignment its teeth are copied into the hosts as
 * crowns. From there the shared steps of HybridTeeth go on with these crowns. The setup has a
 * table of its own, which is registered beside the main one.
 */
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

// The first two steps. Landmarks isn't in the list that MakeTable gets, it is added to the
// finished table.
constexpr int Landmarks = 0, Assignment = 2;

/// Where the teeth are marked in the scan, and arranged.
const WorkflowTable& SetupTable() {
    static const WorkflowTable table = [] {
        // The changes are made to a copy, so the digital waxup workflow keeps its own element,
        // name and jaws. Both steps keep their numbers.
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
    // Warns if there are two jaws and at least one has no separate jaw scan. With a jaw scan for
    // the upper jaw only, the hint is shown; with one for both, or with a single jaw, it isn't.
    const bool mayMeet = hosts.size() > 1 && !std::ranges::all_of(hosts, isScannedApart);
    return DigitalWaxup::OpenPart(
        SetupTable(), hosts,
        mayMeet ? QObject::tr("Where the other jaw was scanned with scan bodies, new teeth may stand against these. "
                              "Place such teeth by their neighbours.")
                : QString());
}

/// Those that were placed beside the chosen ones get crowns, too, as the others of a jaw that was scanned with scan
/// bodies.
Status TakeTeeth(CrownDesign& design, Job& job) {
    // The guest has to be the setup that OpenSetup made: the cast to a reference throws
    // std::bad_cast for a work of another type.
    const SetupDesign placed = dynamic_cast<const Reconstruction<SetupDesign>&>(*design.guest).TakeJaw(design.jaw);
    // The kind for teeth that the user has placed but not chosen before. A separate jaw scan means
    // that the jaw was scanned with scan bodies, so there they are screwed.
    const ToothKind usual = design.Mesh(Roles::JawScan) ? ToothKind::ScanBodyScrew : ToothKind::Cemented;
    for (const int tooth : DigitalWaxup::TeethOf(placed)) {
        // A tooth that has a kind already keeps it. Only its crown is taken from the setup.
        if (!design.teeth.count(tooth))
            if (Status added = HybridTeeth::Set({tooth}, usual)(design, job); !added) return added;
        // A copy, as the setup still owns its body: later steps reshape the crown, and the placed
        // tooth mustn't change with it.
        xPolyDataPtr crown = MakePolyData();
        crown->DeepCopy(placed.Mesh(SetupWorkflow::Body, tooth));
        design.Set(Crown, tooth, std::move(crown));
    }
    // Gathers all teeth without a crown before it fails, so the user sees them at once. If 14, 15
    // and 16 are to be restored and only 14 and 15 were placed, the message names 16.
    QStringList missing;
    for (const int tooth : CrownWorkflow::Without(design, design.Restored(), Crown)) missing << ToothText(tooth);
    if (missing.isEmpty()) return {};
    return Fail(Failure::Kind::BadInput,
                QObject::tr("These teeth haven't been placed yet: %1").arg(missing.join(", ")).toStdString());
}

}  // namespace

// clang-format off
const WorkflowTable& Hybrid::Table() {
    static const WorkflowTable table = [] {
        using namespace Steps;
        // Steps are listed in another order than their numbers: 32 stands between 22 and 23. A new
        // step needs a number that none of the others has, Landmarks included.
        WorkflowTable own = MakeTable(
            {34, "HybridReconstruction", QT_TR_NOOP("Library Crown & Bridge"), "HOpposingReconstructionsMap",
             &DesignKind::Of<HybridDesign>(), Row::Mixed,
             {{&TeethAssignment, Assignment}, {&MarginLines, 3}, {&Steps::ScanBodies, 4}, {&InsideParts, 5},
              {&BottomMargins, 6}, {&GumProfiles, 8}, {&Modelation, 9}, {&ScrewAccesses, 11}, {&Anatomical, 12},
              {&Connectors, 13}, {&ConnectedBridge, 14}, {&Shrink, 15}, {&ShrinkConnectors, 16}, {&ShrunkBridge, 17},
              {&ShrunkCrowns, 19}, {&MillingDirection, 20}, {&MillingSubtraction, 21}, {&MillingEnd, 28},
              {&Steps::Overpress, 22}, {&SplitCrowns, 32}, {&Abutments, 23}, {&AbutmentNotches, 25}, {&FinishedAbutments, 26},
              {&CrownsOnAbutments, 29}, {&ModelSetup, 30}},
             {{&InsideParts, QT_TR_NOOP("Regular Bridge")}, {&BottomMargins, QT_TR_NOOP("Regular Bridge")},
              {&Modelation, QT_TR_NOOP("Modelation")}, {&Anatomical, QT_TR_NOOP("Anatomical Crowns")}}});
        // Here [] is meant to add the step, as the list above begins with Assignment. The steps
        // below are there already and are reached with at().
        auto& setup = own.steps[Landmarks];
        setup.title = QT_TR_NOOP("Teeth Landmark");
        setup.guest = OpenSetup;
        // TakeTeeth runs on the way out of the setup. If it fails, the assignment isn't reached
        // with teeth that have no crown.
        setup.ways = {
            {0, Assignment, QT_TR_NOOP("Next Step"), {Workflow<CrownDesign>::Any(TakeTeeth)}, {}}};
        own.steps.at(Assignment).shows[Crown] = 1;
        for (const Role& role : {SetupWorkflow::Planned, DigitalWaxup::SetUp}) own.steps.at(Assignment).shows[role] = 0;
        return own;
    }();
    return table;
}
// clang-format on

void Hybrid::Register() {
    StepTeeth::Register(*Table().kind, IsAbout);
    Guests::Register<SetupDesign>(SetupTable());
    Workflows::Register(
        {&Table(),
         [](const WorkflowCase& material) {
             // map() runs only if Begin succeeded, and a failure is handed on as it is.
             // KeepStanding then gets each jaw's design together with the case that it came from.
             return Begin(material, Landmarks).map([&](WorkflowTable::Designs designs) {
                 for (const auto& design : designs) DigitalWaxup::KeepStanding(*design, material);
                 return designs;
             });
         },
         "CrownBridge",
         QT_TR_NOOP(
             "<b>TEETH LIBRARY BASED</b> workflow that includes:<ul><li>Fully anatomical and reduced Crowns & "
             "Bridges reconstructions based on<ul><li>Natural preps<li>Implant libraries (scanbodies)<li>Scanned "
             "TiBase placed in mouth (implants without scanbodies)</ul><li>Custom abutments with direct "
             "connection or glued on TiBase</ul>"),
         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<CrownDesign>>(t); }});
}
