#include "VexelCAD/reconstructions/abutments/DravikAbutment.h"

#include "VexelCAD/reconstructions/abutments/AbutmentWorkflow.h"

const WorkflowTable& DravikAbutment::Table() {
    enum Own : int {
        RegisterScanAbutment = 0,
        EditEmergenceProfile = 3,
        Abutments = 5,
        FreeForm = 7,
        ModelBuilder = 8
    };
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
