/*
 * Derives the table for crowns from the library from that of the plain crown workflow and offers
 * it with designs that can also hold abutments and gum profiles. Table builds it once, on the
 * first call; Register hands it on together with the step where such designs begin.
 */
#include "VexelCAD/reconstructions/waxups/CrownsFromLibrary.h"

#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelCAD/reconstructions/waxups/OfferCrowns.h"
#include "VexelCAD/reconstructions/waxups/WaxupAbutments.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"

using namespace CrownWorkflow;

// The registry keeps the table's address, so it has to be the static one and not a copy.
const WorkflowTable& CrownsFromLibrary::Table() {
    enum Own : int { EmergenceProfiles = 13, Abutments = 15, AbutmentFreeForm = 16, ModelBuilder = 22 };
    static const WorkflowTable table = [] {
        WorkflowTable own = CrownWorkflow::Table;
        // The steps added below cast their designs to this type, so it has to be the one that
        // Register passes to OfferCrowns.
        own.kind = &DesignKind::Of<WaxupBridgeDesign>();
        for (const int step : {MarginLines, TeethPlacement})
            own.steps.at(step).ways.front().label = QT_TR_NOOP("Regular Bridge");
        WaxupAbutments::AddTelescopes(own, TeethPlacement, Abutments, AbutmentFreeForm,
                                      QT_TR_NOOP("Telescope Design Abutments"));
        GumSteps::Add(own, TeethPlacement, EmergenceProfiles, Abutments);
        // Has to follow GumSteps::Add, as it replaces what the step makes.
        own.steps.at(EmergenceProfiles).makes = {GumSteps::Profile};  // the crowns were placed before
        WaxupWorkflow::AddModelSetup(own, ModelBuilder);
        return own;
    }();
    return table;
}

void CrownsFromLibrary::Register() {
    OfferCrowns<WaxupBridgeDesign>(Table(), MarginLines, "Crowns",
                                   QT_TR_NOOP("<b>Requirements:<ul><li>Scan of the jaw with the prepared teeth"
                                              "<li>Scan of the other jaw, for the bite</ul>"),
                                   CrownWorkflow::Begin);
}
