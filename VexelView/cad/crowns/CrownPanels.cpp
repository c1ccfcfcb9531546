/*
 * Ties the crown workflow to the window. One function hands over the mesh tools, the menu entries
 * for crowns and roots, the export of finished crowns and the panel of each step. Steps and panels
 * meet through the name a panel is registered under, so nothing here creates a panel itself; the
 * registered functions do so when they are called with a workflow.
 */
#include "VexelView/cad/crowns/CrownPanels.h"

#include "VexelCAD/reconstructions/restorations/Rows.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/BottomsPanel.h"
#include "VexelView/cad/crowns/ConnectorsPanel.h"
#include "VexelView/cad/crowns/CrownMenu.h"
#include "VexelView/cad/crowns/CrownRootMenu.h"
#include "VexelView/cad/crowns/ExportCrowns.h"
#include "VexelView/cad/crowns/MarginsPanel.h"
#include "VexelView/cad/crowns/MillingPanels.h"
#include "VexelView/cad/crowns/OverpressPanels.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/crowns/ShapePanels.h"
#include "VexelView/cad/crowns/ShrinkPanel.h"
#include "VexelView/cad/crowns/xCrownBridgeCrownBottomsWidget.h"
#include "VexelView/cad/crowns/xCrownBridgeSelectAreaCutIntersectionsWidget.h"

void RegisterCrownPanels() {
    RegisterTeethTools();
    OfferObjectEntries(AddCrownEntries);
    OfferObjectEntries(AddRootEntries);
    RegisterMeshTool<xCrownBridgeCrownBottomsWidget>();
    RegisterMeshTool<xCrownBridgeSelectAreaCutIntersectionsWidget>();
    RegisterMeshTool<xCrownBridgeShrinkAreaWidget2>();
    RegisterMeshTool<xCrownBridgeMillingSubtractionWidget>();
    RegisterMeshTool<xCrownBridgeConnectorsWidget>();
    RegisterMeshTool<xBarAttachmentsWidget>();
    // The export is filed under the element of the crowns' row in the table of restorations,
    // together with the finished role.
    WorkflowPanels::RegisterExport(Restorations::Table(Restorations::Crowns).element, CrownWorkflow::Finished,
                                   [](xReconstruction& workflow, TMainForm& form) {
                                       // The cast to a reference throws std::bad_cast if the
                                       // workflow isn't one of crowns, rather than going on with a
                                       // wrong type.
                                       ExportCrowns(dynamic_cast<CrownReconstruction&>(workflow), form,
                                                    ConstructionFormat::ProductionMetadata);
                                   });
    // The review looks up some steps by these same names, such as "CrownShrink" and
    // "CrownConnectors", so a renamed panel must be renamed there, too.
    RegisterCrownPanel<MarginsPanel>("CrownMargins");
    RegisterCrownPanel<BottomsPanel>("CrownBottoms");
    RegisterCrownPanel<PlacementPanel>("CrownPlacement");
    // Registered by hand because this panel also needs the main form, for its review.
    WorkflowPanels::Register(
        "CrownModelation", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            auto* const panel = new ModelationPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
            panel->AddReview(form);
            return panel;
        });
    RegisterCrownPanel<ShrinkPanel>("CrownShrink");
    RegisterCrownPanel<OverpressBlockoutPanel>("OverpressBlockout");
    RegisterCrownPanel<OverpressShapePanel>("OverpressShape");
    RegisterCrownPanel<ConnectorsPanel>("CrownConnectors");
    RegisterCrownPanel<FinishPanel>("CrownFinish");
    RegisterCrownPanel<MillingDirectionPanel>("CrownMillingDirection");
    RegisterCrownPanel<MillingPanel>("CrownMilling");
}
