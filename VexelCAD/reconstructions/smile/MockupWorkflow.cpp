/*
 * Sets up two workflows from the table of the digital waxup: the mock-up itself, which can start
 * with a smile design as its guest, and a shorter one that is itself a guest and takes over teeth
 * that stand already. Both deliver the Overlay role.
 */
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"

#include "VexelCAD/reconstructions/engine/Guests.h"
#include "VexelCAD/reconstructions/smile/SmileDesign.h"
#include "VexelCAD/reconstructions/teeth/Standing.h"

namespace {

std::unique_ptr<xReconstruction> OpenSmile(const std::vector<SetupDesign>& hosts) {
    WorkflowTable::Designs jaws;
    // The guest gets copies, so nothing it does to them reaches the hosts.
    for (const SetupDesign& host : hosts) jaws.push_back(std::make_shared<SetupDesign>(host));
    return xSmileDesignReconstruction::Open(jaws);
}

/// Who has a picture of the face first tells where the lips are.
Result<std::vector<SetupDesign>> BeginMockup(const WorkflowCase& material) {
    return DigitalWaxup::Begin(material).map([&](std::vector<SetupDesign> designs) {
        // One picture among the companions sends all jaws to the smile step; otherwise they keep
        // the step that the waxup gave them.
        if (xSmileDesignReconstruction::IsFor(material.companions))
            for (SetupDesign& design : designs) design.step = MockupWorkflow::Smile;
        return designs;
    });
}

}  // namespace

const Workflow<SetupDesign> MockupWorkflow::Table =
    MakeTable(SmileMockup, "DSDMockupReconstruction", QT_TR_NOOP("Mock-up"), "DSDWOpposingReconstructionsMap", Overlay)
        .step(Smile, QT_TR_NOOP("Smile Design"), "")
        .shows({{Roles::Model, 1}})
        .guest(OpenSmile)
        .next(0, DigitalWaxup::Blockout, QT_TR_NOOP("Next Step"));

const WorkflowTable& MockupWorkflow::OfStanding() {
    enum Step : int { Modelled = 3, FreeForm = 4, ModelBuilder = 11 };
    // Built at the first call and kept, so the reference that is returned stays valid.
    static const WorkflowTable table = [] {
        WorkflowTable own = MakeTable(11, "CrownBridgeMockupReconstruction", QT_TR_NOOP("Mock-up"),
                                      "CBMOpposingReconstructionsMap", Overlay)
                                .Renumbered({{DigitalWaxup::Blockout, DigitalWaxup::Blockout},
                                             {Modelation, Modelled},
                                             {Anatomy, FreeForm},
                                             {ModelSetup, ModelBuilder}});
        // The steps are ordered by number, so this is the one with the lowest after renumbering.
        auto& first = own.steps.begin()->second;
        first.shows[SetupWorkflow::Planned] = 0;
        // Replaces the ways of the waxup by a single one that leads straight to modelling.
        first.ways = {{0, Modelled, QT_TR_NOOP("Next Step"), {}, {}}};
        // The order counts: the standing teeth have to be taken over before JoinTeeth can join
        // them.
        for (const Act<SetupDesign>& act :
             {Act<SetupDesign>(::Blockout::Need<SetupDesign>), Act<SetupDesign>(SetupWorkflow::KeepScan),
              SetupWorkflow::TakeStanding(SetupWorkflow::Planned), Act<SetupDesign>(JoinTeeth)})
            first.ways.front().acts.push_back(Workflow<SetupDesign>::Any(act));
        // The way above enters this step with teeth just taken over, so gum and bodies are
        // declared among what it makes.
        own.steps.at(Modelled).makes.insert({SetupWorkflow::Gum, SetupWorkflow::Body});
        own.steps.at(FreeForm).ends = true;
        return own;
    }();
    return table;
}

std::unique_ptr<xReconstruction> MockupWorkflow::OpenOfStanding(const WorkflowTable::Designs& hosts,
                                                                const std::map<int, MeshPtr>& standing) {
    return OpenPart(OfStanding(), hosts, {}, standing);
}

void MockupWorkflow::Register() {
    // The table for standing teeth goes to Guests and not to Workflows, since it is opened from
    // other designs.
    Guests::Register<SetupDesign>(OfStanding());
    xSmileDesignReconstruction::Register();
    Workflows::Register<SetupDesign>(
        Table, "SmileSetup",
        QT_TR_NOOP("<b>Requirements:<ul><li>Anatomy STL file from optical scan or segmentation"
                   "<li>For a smile, pictures of the patient, matched to it</ul>"),
        BeginMockup);
}
