/*
 * Lays out the way from the assignment of the teeth to the model builder, and registers it as a
 * workflow. Margin lines and scan bodies are steps of their own, which are entered only if some
 * tooth is of a kind that needs them. The acts on the ways between steps check and prepare the
 * design before the next step opens.
 */
#include "VexelCAD/reconstructions/hybrids/Formaxa.h"

#include "VexelCAD/reconstructions/crowns/InsideParts.h"
#include "VexelCAD/reconstructions/engine/Workflows.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Steps.h"

using namespace HybridTeeth;
using Roles::Implant, Roles::JawScan, Roles::Model, Roles::ScanBody;

namespace {

// The numbers don't give the order: MarkerRemoval is 4 but leads to ModelSetup, which is 3. Among
// the ways of one choice, those with a condition stand before the one without.
WorkflowTable MakeTable() {
    enum Step : int { Assignment = 0, Margins = 1, Markers = 2, ModelSetup = 3, MarkerRemoval = 4 };
    // Limits an act to teeth of the kinds that `isOne` accepts. In a jaw of prepared teeth and
    // implants, the latter are thus not asked for margin lines.
    const auto own = [](bool (*isOne)(ToothKind), const Act<CrownDesign>& act) -> Act<CrownDesign> {
        return HybridTeeth::For(isOne, act);
    };
    const std::vector<Act<CrownDesign>> traced{own(HasLine, CrownWorkflow::NeedMargins)},
        found{own(HasScanBody, ScanBodies::NeedImplants), own(HasScanBody, ScanBodies::NeedSameScan)};
    // Both ways out of the marker step start with the same checks of the implants. The markers are
    // taken out of the model before the jaw scan is taken, so the order of the last two acts
    // matters.
    std::vector<Act<CrownDesign>> kept = found, removed = found;
    kept.push_back(ScanBodies::TakeJawScan);
    removed.push_back(ScanBodies::RemoveMarkersFromModel);
    removed.push_back(ScanBodies::TakeJawScan);
    // clang-format off
    WorkflowTable table = Workflow<CrownDesign>(39, "FormaxaReconstruction", QT_TR_NOOP("Formaxa"), "FXOpposingReconstructionsMap")
        .step(Assignment, Steps::TeethAssignment.title, Steps::TeethAssignment.panel).shows({{Model, 1}, {CrownWorkflow::Antagonist, 1}})
            .next(0, Margins, QT_TR_NOOP("Next Step")).when(Any(HasLine))
            .next(0, Markers, QT_TR_NOOP("Next Step")).when(Any(HasScanBody))
            .next(0, ModelSetup, QT_TR_NOOP("Next Step"))
        .step(Margins, Steps::MarginLines.title, Steps::MarginLines.panel).shows({{Model, 1}})
            .next(0, Markers, QT_TR_NOOP("Next Step"), traced).when(Any(HasScanBody))
            .next(0, ModelSetup, QT_TR_NOOP("Next Step"), traced)
        .step(Markers, Steps::ScanBodies.title, Steps::ScanBodies.panel).makes({ScanBody, Implant})
            .shows({{Model, 1}, {JawScan, 0}, {ScanBody, 1}, {Implant, 1}})
            .next(0, ModelSetup, QT_TR_NOOP("Model Setup"), kept)
            .next(1, MarkerRemoval, QT_TR_NOOP("Remove Marker(s)"), removed)
        .step(MarkerRemoval, QT_TR_NOOP("Model Edit"), "ModelEdit").shows({{Model, 1}})
            .next(0, ModelSetup, QT_TR_NOOP("Next Step"))
        .step(ModelSetup, Steps::ModelSetup.title, Steps::ModelSetup.panel);
    // clang-format on
    table.kind = &DesignKind::Of<HybridDesign>();
    // The last step has no ways of its own, its guest takes over. at() throws for a number that
    // isn't in the table, where [] would add an empty step.
    table.steps.at(ModelSetup).guest = HybridTeeth::SetUpModel;
    table.pontics = table.markers = table.byTooth = true;
    return table;
}

}  // namespace

const WorkflowTable& Formaxa::Table() {
    // Made at the first call and kept until the program ends, since the registered workflow holds
    // a pointer to it.
    static const WorkflowTable table = MakeTable();
    return table;
}

void Formaxa::Register() {
    Workflows::Register(
        {&Table(), [](const WorkflowCase& material) { return Begin(material, Table().steps.begin()->first); },
         "Formaxa",
         QT_TR_NOOP("<b>RECONSTRUCTION TYPE BASED</b> workflow that includes:<ul><li>Stackable detachable die models"
                    "<li>Monolithic models with stackable gingiva and stumps replicas"
                    "<li>Digital analogues and detachable die combination<li>Reconstruction bottom stamp - out option"
                    "<li>Occlusor based models with or without attachments</ul>"),
         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<CrownDesign>>(t); }});
}
