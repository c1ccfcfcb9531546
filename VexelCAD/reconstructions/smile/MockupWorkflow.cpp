#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"

#include "VexelCAD/reconstructions/smile/SmileDesign.h"

namespace {

std::unique_ptr<xReconstruction> OpenSmile(const std::vector<SetupDesign>& hosts) {
    WorkflowTable::Designs jaws;
    for (const SetupDesign& host : hosts) jaws.push_back(std::make_shared<SetupDesign>(host));
    return xSmileDesignReconstruction::Open(jaws);
}

/// Who has a picture of the face first tells where the lips are.
Result<std::vector<SetupDesign>> BeginMockup(const WorkflowCase& material) {
    return DigitalWaxup::Begin(material).map([&](std::vector<SetupDesign> designs) {
        if (xSmileDesignReconstruction::IsFor(material.companions))
            for (SetupDesign& design : designs) design.step = MockupWorkflow::Smile;
        return designs;
    });
}

}  // namespace

const Workflow<SetupDesign> MockupWorkflow::Table =
    MakeTable(45, "DSDMockupReconstruction", QT_TR_NOOP("Mock-up"), "DSDWOpposingReconstructionsMap", Overlay)
        .step(Smile, QT_TR_NOOP("Smile Design"), "")
        .shows({{Roles::Model, 1}})
        .guest(OpenSmile)
        .next(0, DigitalWaxup::Blockout, QT_TR_NOOP("Next Step"));

void MockupWorkflow::Register() {
    xSmileDesignReconstruction::Register();
    Workflows::Register<SetupDesign>(
        Table, "SmileSetup",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation"
                   "<li>For a smile, pictures of the patient, matched to it</ul>"),
        BeginMockup);
}
