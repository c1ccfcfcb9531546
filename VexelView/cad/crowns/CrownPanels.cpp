#include "VexelView/cad/crowns/CrownPanels.h"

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
#include "VexelView/cad/crowns/ShapePanels.h"
#include "VexelView/cad/crowns/ShrinkPanel.h"
#include "VexelView/cad/crowns/xCrownBridgeCrownBottomsWidget.h"
#include "VexelView/cad/crowns/xCrownBridgeSelectAreaCutIntersectionsWidget.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

namespace {

template <class Panel>
void RegisterPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        auto& crowns = dynamic_cast<CrownReconstruction&>(workflow);
        if constexpr (std::is_constructible_v<Panel, CrownReconstruction&, TMainForm&, QWidget*>)
            return new Panel(crowns, form, parent);
        else
            return new Panel(crowns, parent);
    });
}

}  // namespace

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
    WorkflowPanels::RegisterExport(
        CrownWorkflow::Table.element, CrownWorkflow::Finished, [](xReconstruction& workflow, TMainForm& form) {
            ExportCrowns(dynamic_cast<CrownReconstruction&>(workflow), form, ConstructionFormat::ProductionMetadata);
        });
    RegisterPanel<MarginsPanel>("CrownMargins");
    RegisterPanel<BottomsPanel>("CrownBottoms");
    RegisterPanel<PlacementPanel>("CrownPlacement");
    WorkflowPanels::Register(
        "CrownModelation", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            auto* const panel = new ModelationPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
            panel->AddReview(form);
            return panel;
        });
    RegisterPanel<ShrinkPanel>("CrownShrink");
    RegisterPanel<OverpressBlockoutPanel>("OverpressBlockout");
    RegisterPanel<OverpressShapePanel>("OverpressShape");
    RegisterPanel<ConnectorsPanel>("CrownConnectors");
    RegisterPanel<FinishPanel>("CrownFinish");
    RegisterPanel<MillingDirectionPanel>("CrownMillingDirection");
    RegisterPanel<MillingPanel>("CrownMilling");
}
