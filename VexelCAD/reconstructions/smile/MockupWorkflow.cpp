#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"

const Workflow<SetupDesign> MockupWorkflow::Table =
    MakeTable(45, "DSDMockupReconstruction", QT_TR_NOOP("Mock-up"), "DSDWOpposingReconstructionsMap", Overlay);

void MockupWorkflow::Register() {
    Workflows::Register<SetupDesign>(
        Table, "SmileSetup",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation"
                   "<li>For a smile, pictures of the patient, matched to it</ul>"),
        DigitalWaxup::Begin);
}
