#include "VexelView/cad/waxups/WaxupPanels.h"

#include "VexelView/cad/waxups/AbutmentsPanel.h"
#include "VexelView/cad/waxups/GumPanel.h"
#include "VexelView/cad/waxups/ScrewsPanel.h"
#include "VexelView/cad/waxups/ShellPanel.h"
#include "VexelView/cad/waxups/SpacersPanel.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"

void RegisterWaxupPanels() {
    WorkflowPanels::Register("WaxupScrews", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new ScrewsPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
    });
    WorkflowPanels::Register("ShellModelation", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new ShellPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
    });
    WorkflowPanels::Register("WaxupSpacers", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new SpacersPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
    });
    WorkflowPanels::Register("GumProfiles", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new GumPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
    });
    WorkflowPanels::Register("WaxupAbutments", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new WaxupAbutmentsPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
    });
    WorkflowPanels::Register("WaxupNotches", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new WaxupNotchesPanel(dynamic_cast<CrownReconstruction&>(workflow), parent);
    });
    WorkflowPanels::Register(
        "WaxupAbutmentFinish", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            return new WaxupAbutmentFinishPanel(dynamic_cast<CrownReconstruction&>(workflow), form, parent);
        });
}
