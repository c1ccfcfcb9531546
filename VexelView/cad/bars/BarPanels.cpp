/*
 * Registers the pages, questions and exports for the steps of bars and of the overdentures on
 * them. Steps find their panels by name, and some open others by name in turn: "BarConstruction"
 * offers "BarShape", and "BarModelation" holds "BarTools". While a bar is laid, StartLaying joins
 * the tool to the workflow: an edit becomes a change of the design, and the tool is then shown the
 * design again.
 */
#include "VexelView/cad/bars/BarPanels.h"

#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/edit/TModelEditPanel.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/reconstructions/bars/Overdenture.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/tools/bars/xBarConstructionWidget.h"
#include "VexelView/cad/bars/BarFinishPanel.h"
#include "VexelView/cad/bars/ManageBarPanel.h"
#include "VexelView/cad/bars/WaxupModelationPanel.h"
#include "VexelView/cad/crowns/AskForThickness.h"
#include "VexelView/cad/crowns/ExportCrowns.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/crowns/ShapePanels.h"
#include "VexelView/cad/smile/ContactsBar.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "foundation/widgets/Succeeded.h"

namespace {

// Only the bar before merging, since that is what these steps shape. The function of the same name
// in PlacingPanel.cpp prefers the merged one.
xVisualObject* FindBar(const xReconstruction& workflow, int jaw) {
    return workflow.Find({BarRoles::Bar, 0}, jaw);
}

/// The gum and the wax, for whoever shapes a cross-section between them.
std::vector<BarSections::Beside> FindBeside(const BarDesign& design, const BarPath& path, std::size_t section) {
    constexpr float Shown = 12;  // mm
    // The path comes from the tool and may differ from the one in the design, so its line is found
    // anew. The section counts along that path.
    const bars::Place place = bars::FindPlace(BarWorkflow::FindLine(path, design.up), section);
    std::vector<BarSections::Beside> beside;
    // A scan or waxup that the design lacks is left out, so the answer can have two, one or no
    // entries.
    for (const Role& role : {WaxupWorkflow::Waxup, Roles::Model})
        if (xPolyData* const mesh = design.Mesh(role))
            beside.push_back({role.type, bars::FindBeside(*mesh, place, Shown)});
    return beside;
}

/// The tool shows the design as it is, and each edit becomes a step of it.
void StartLaying(xReconstruction& workflow, int jaw, xToolBase& started) {
    // Holds because this function is registered together with the kind of this very tool.
    auto& tool = static_cast<xBarConstructionWidget&>(started);
    // Reads the design afresh at each call, so the clearance shown belongs to the path shown.
    const auto show = [&workflow, &tool, jaw] {
        const BarDesign design = BarWorkflow::TakeJaw(workflow, jaw);
        tool.SetPath(design.bar, design.up, design.firstPoints);
        tool.ShowClearance(BarWorkflow::FindClearance(design), design.clearance);
    };
    const auto change = [&workflow, jaw, show](const Act<BarDesign>& act) {
        const QString what = QObject::tr("Bar Construction");
        // Remembered only after a success, and read back from the workflow, so what is kept is the
        // bar as the design has it and not as the tool sent it.
        if (Succeeded(BarWorkflow::Change(workflow, jaw, what, act), what))
            BarWorkflow::Remember(jaw, BarWorkflow::TakeJaw(workflow, jaw).bar);
        // After a failure, too: the tool then returns to the design and drops the edit that wasn't
        // taken.
        show();
    };
    // Works on the path of the tool alone and leaves the design untouched. The upward direction is
    // taken once, when the tool starts.
    tool.Follow = [up = BarWorkflow::TakeJaw(workflow, jaw).up](const BarPath& path) {
        return BarWorkflow::Sweep(path, up);
    };
    tool.Keep = [change](const BarPath& path) { change(BarWorkflow::Lay(path)); };
    tool.Beside = [&workflow, jaw](const BarPath& path, std::size_t section) {
        return FindBeside(BarWorkflow::TakeJaw(workflow, jaw), path, section);
    };
    tool.KeepDistance = [change](float distance) { change(BarWorkflow::KeepClear(distance)); };
    // The tool starts empty, so it gets the present design once its callbacks are in place.
    show();
}

QWidget* MakeBarTools(xVisualObject& bar, QWidget* parent) {
    QWidget* const panel = MakeEditPanel(bar, parent);
    // The edit panel must contain a TModelEditPanel, as the result of the search is used without a
    // check.
    panel->findChild<TModelEditPanel*>()->GetParams().RoundCuts();
    return panel;
}

}  // namespace

void RegisterBarPanels() {
    RegisterBarTools();
    const QString nothing = QObject::tr("There is no bar any more.");
    RegisterToolPage(
        "BarShape",
        {.tool = xBarConstructionWidget::Kind, .object = FindBar, .nothing = nothing, .started = StartLaying});
    const QString tools = "BarTools";
    RegisterToolPage(tools, {.object = FindBar, .nothing = nothing, .panel = &MakeBarTools});
    // The name is copied into the function, which runs only when the step is opened. The tool page
    // gets the stretch, so the contacts above it keep their own height.
    WorkflowPanels::Register("BarModelation",
                             [tools](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
                                 auto* const page = new QWidget(parent);
                                 auto* const items = new QVBoxLayout(page);
                                 items->setContentsMargins(0, 0, 0, 0);
                                 items->addWidget(new ContactsBar(workflow, BarRoles::Bar, page));
                                 items->addWidget(WorkflowPanels::Open(tools, workflow, form, page), 1);
                                 return page;
                             });
    // The names are copied for the same reason. The second one is the panel for the bar itself,
    // which ManageBarPanel opens when no other was open before.
    const auto manage = [](const QString& name, const QString& panel, const QString& button) {
        WorkflowPanels::Register(name, [=](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            return new ManageBarPanel(workflow, form, parent, {panel, button});
        });
    };
    manage("BarConstruction", "BarShape", QObject::tr("Manage Bar"));
    // A shape panel that nobody registered gets no button in ManageBarPanel, so the order of
    // registration between modules doesn't matter until the step opens.
    manage("TelescopicBar", "TelescopicBarShape", QObject::tr("Manage Bar"));
    RegisterCrownPanel<BarFinishPanel>("BarFinish");
    RegisterBlockoutPanel<OverdentureDesign>("OverdentureBlockout", BlockoutPanel::Thickness());
    WorkflowPanels::RegisterQuestion(Overdenture::Table().element,
                                     AskForThickness(Overdenture::Blockout, BarRoles::Bar));
    RegisterWaxupModelation();
    RegisterCrownPanel<FinishPanel>("OverdentureFinish");
    // The cast to a reference throws if the workflow isn't one of crowns, so this element must be
    // built on CrownReconstruction.
    WorkflowPanels::RegisterExport(
        Overdenture::Table().element, Overdenture::Body, [](xReconstruction& workflow, TMainForm& form) {
            ExportCrowns(dynamic_cast<CrownReconstruction&>(workflow), form, ConstructionFormat::ProductionMetadata);
        });
    // Does the same as the button for production metadata in BarFinishPanel: an STL file and an
    // XML file for each bar.
    WorkflowPanels::RegisterExport(
        BarWorkflow::Table().element, BarRoles::Merged, [](xReconstruction& workflow, TMainForm& form) {
            ExportBars(dynamic_cast<CrownReconstruction&>(workflow), form, ConstructionFormat::ProductionMetadata);
        });
}
