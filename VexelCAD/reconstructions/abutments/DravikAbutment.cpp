/*
 * Derives a workflow's table from the one for abutments: its steps get other numbers, some titles
 * change, and two more ways lead on from the first step. Register hands that table to the list of
 * workflows, together with functions that begin a case and make its reconstruction. Steps and
 * designs come from AbutmentWorkflow, so a change there shows here too.
 */
#include "VexelCAD/reconstructions/abutments/DravikAbutment.h"

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"

namespace {

// Projects know steps by these numbers, so they have to stay.
enum Own : int {
    RegisterScanAbutment = 0,
    EditEmergenceProfile = 3,
    Abutments = 5,
    FreeForm = 7,
    ModelBuilder = 8,
    ModelEdit = 9
};

using Acts = std::vector<WorkflowTable::AnyAct>;

/// The profiles may stay as they are proposed, and the model may be edited without its scan bodies.
void AddDetours(WorkflowTable& table) {
    WorkflowTable::Step& registered = table.steps.at(RegisterScanAbutment);
    // A copy, since the ways grow below while iterators into these acts are in use. The last act
    // is taken for the one that makes the profiles, so there must be a way with at least one act.
    const Acts found = registered.ways.front().acts;
    const auto makeProfiles = std::prev(found.end());
    // Skips the step of the profiles: the acts that lead there run first, then those that lead on
    // from it.
    WorkflowTable::Way past = table.steps.at(EditEmergenceProfile).ways.front();
    past.acts.insert(past.acts.begin(), found.begin(), found.end());
    past.choice = 2;
    past.label = QT_TR_NOOP("Abutment");
    // All but the last act, which the way out of the model edit makes up for. With acts A, B and
    // C, this way runs A, B and the removal, and the next one runs C.
    Acts removed(found.begin(), makeProfiles);
    removed.push_back(ScanBodies::RemoveMarkersFromModel);
    registered.ways.push_back(past);
    registered.ways.push_back({3, ModelEdit, QT_TR_NOOP("Remove Marker(s)"), removed, {}});

    WorkflowTable::Step& edit = table.steps[ModelEdit];
    edit.title = QT_TR_NOOP("Model Edit"), edit.panel = "ModelEdit";
    edit.shows = {{Roles::Model, 1}};
    edit.ways.push_back(
        {0, EditEmergenceProfile, QT_TR_NOOP("Emergence Profile"), Acts(makeProfiles, found.end()), {}});
}

}  // namespace

const WorkflowTable& DravikAbutment::Table() {
    // Static, because Register gives its address away.
    static const WorkflowTable table = [] {
        WorkflowTable own =
            AbutmentWorkflow::Table.Renumbered({{AbutmentWorkflow::ScanBodies, RegisterScanAbutment},
                                                {AbutmentWorkflow::EmergenceProfiles, EditEmergenceProfile},
                                                {AbutmentWorkflow::Abutments, Abutments},
                                                {AbutmentWorkflow::Finished, FreeForm},
                                                {AbutmentWorkflow::ModelSetup, ModelBuilder}});
        own.type = 43;
        own.element = "DravikAbutmentReconstruction";
        own.name = QT_TR_NOOP("Dravik Abutment");
        own.jaws = "DAOpposingReconstructionsMap";
        own.pontics = false;
        own.steps.at(RegisterScanAbutment).title = QT_TR_NOOP("Register Scan Abutment");
        own.steps.at(EditEmergenceProfile).ways.resize(1);  // no other kind of abutment
        AddDetours(own);
        return own;
    }();
    return table;
}

void DravikAbutment::Register() {
    Workflows::Register(
        {&Table(),
         [](const WorkflowCase& material) {
             return AbutmentWorkflow::Begin(material).map([](const std::vector<AbutmentDesign>& jaws) {
                 WorkflowTable::Designs designs;
                 for (const AbutmentDesign& one : jaws) designs.push_back(std::make_shared<AbutmentDesign>(one));
                 return designs;
             });
         },
         "DravikAbutment",
         QT_TR_NOOP("<b>SPECIAL</b> workflow that includes:<ul><li>Robotic custom abutments with direct "
                    "connection or glued on TiBase</ul>"),
         [](const WorkflowTable& t) { return std::make_unique<Reconstruction<AbutmentDesign>>(t); }});
}
