/*
 * Offers two workflows for teeth modelled in wax: the general one, and one for what is worn over a
 * scanned structure. The second table is a copy of the first with another identity, so both share
 * steps and ways, the split bar among them. Both start through the same function, which puts a
 * scanned waxup into the designs and, over a structure, also sets the kind of the teeth.
 */
#include "VexelCAD/reconstructions/hybrids/HybridWaxup.h"

#include "VexelCAD/reconstructions/hybrids/SplitBar.h"
#include "VexelCAD/reconstructions/restorations/Row.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace HybridWaxup;
using namespace HybridTeeth;
using WaxupWorkflow::Waxup;

// clang-format off
const WorkflowTable& HybridWaxup::Table() {
    static const WorkflowTable table = [] {
        using namespace Steps;
        // The list order isn't that of the numbers: the waxup steps 24 and 26 come before 3.
        // Numbers 27 and 0 are taken by the enum in the header.
        WorkflowTable own = MakeTable(
            {38, "HybridWaxupReconstruction", QT_TR_NOOP("Waxup Crown & Bridge"), "HWOpposingReconstructionsMap",
             &DesignKind::Of<HybridDesign>(), Row::Waxup | Row::Mixed,
             {{&Steps::TeethAssignment, HybridWaxup::TeethAssignment}, {&MarginLines, 1}, {&Steps::ScanBodies, 2},
              {&Steps::DigitalWaxup, 24}, {&WaxupEdit, 26}, {&InsideParts, 3}, {&BottomMargins, 4}, {&GumProfiles, 6},
              {&Modelation, 7}, {&ScrewAccesses, 9}, {&Anatomical, 10}, {&Shrink, 11}, {&ShrunkCrowns, 12},
              {&MillingDirection, 13}, {&MillingSubtraction, 14}, {&MillingEnd, 19}, {&Steps::Overpress, 15},
              {&Abutments, 16}, {&AbutmentNotches, 17}, {&FinishedAbutments, 21}, {&CrownsOnAbutments, 20},
              {&Thimbles, 22}, {&ThimbleBridge, 47}, {&CrownsOnThimbles, 48}, {&ModelSetup, 23}},
             {{&WaxupEdit, QT_TR_NOOP("Waxup")}, {&Modelation, QT_TR_NOOP("Modelation")}}});
        // Added once the table is made, since it hangs a further way on the step of the screw
        // accesses. The list must contain that step, as the result of Find is used unchecked.
        SplitBar::AddStep(own, *Find(own, ScrewAccesses), SplitBarMargin);
        return own;
    }();
    return table;
}
// clang-format on

const WorkflowTable& HybridWaxup::StructureTable() {
    static const WorkflowTable table = [] {
        // Copies the finished table, so a step that is added to Table() turns up here, too.
        // Start() tells the two apart by the type.
        WorkflowTable own = Table();
        own.type = OnStructure;
        own.element = "ScannedStructureReconstruction";
        own.name = QT_TR_NOOP("Overdenture On Scanned Structure");
        own.markers = false;
        return own;
    }();
    return table;
}

/// All crowns over a structure are screwed down onto it.
static Result<WorkflowTable::Designs> Start(const WorkflowTable& table, const WorkflowCase& material) {
    const auto designs = Begin(material, TeethAssignment);
    if (!designs) return designs;
    for (const auto& design : *designs) {
        auto& own = static_cast<CrownDesign&>(*design);
        // Without a waxup no entry is made at all, in place of one that holds null. The wax can
        // then be designed in the steps of the work.
        if (const MeshPtr waxup = WaxupWorkflow::WaxupOf(material, own.jaw, designs->size()))
            own.meshes[{Waxup, 0}] = waxup;
        // Done before the first step opens, so the user finds the kinds set. If it fails for one
        // jaw, the whole start fails and no designs are returned.
        if (table.type == OnStructure)
            if (Status set = Set(own.Crowned(), ToothKind::TiBaseScrew)(own, Job::Silent()); !set)
                return tl::unexpected(set.error());
    }
    return designs;
}

void HybridWaxup::Register() {
    SplitBar::Register();
    // The lambda keeps a reference to the table. That holds because both tables are static in
    // their functions; a local table would be gone when the workflow is started.
    const auto add = [](const WorkflowTable& table, const char* group, const char* about) {
        Workflows::Register({&table, [&table](const WorkflowCase& material) { return Start(table, material); }, group,
                             about,
                             [](const WorkflowTable& t) { return std::make_unique<Reconstruction<CrownDesign>>(t); }});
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
