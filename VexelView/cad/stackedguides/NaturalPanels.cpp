/*
 * Holds the panel for the reinforcement plane and registers the pages for natural sets and wells
 * under the names by which workflows ask for them. The panel keeps the thickness in the design and
 * shows it as two faces around the plane. The other pages are put together from shared parts: a
 * blockout panel, an edit panel for single objects, and a tool page that hands the wells of a jaw
 * to their tool.
 */
#include "VexelView/cad/stackedguides/NaturalPanels.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/reconstructions/stackedguides/Natural.h"
#include "VexelCAD/reconstructions/stackedguides/Reinforcement.h"
#include "VexelCAD/reconstructions/stackedguides/Wells.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginCuttingPlanesWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginDIRUDPillarsWidget.h"
#include "VexelView/cad/stackedguides/OtherBlockout.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToolPage.h"

using namespace StackedGuideWorkflow;
using PlaneTool = xVadoraPluginCuttingPlanesWidget;
using WellTool = xVadoraPluginDIRUDPillarsWidget;

ReinforcementPlanePanel::ReinforcementPlanePanel(Reconstruction<StackedGuideDesign>& workflow, TMainForm& form,
                                                 QWidget* parent)
    : StackedPanel(workflow, form, parent) {
    // Set before the callback is assigned, so that showing the stored value can't be taken for a
    // change by the user.
    m_params.SetProsthesisReinforcementThicknessEmit(Design().reinforcementThickness, false);
    m_params.ProsthesisReinforcementThickness.ChangedCallback = [this](float now, float) {
        // Holds the new value by copy, as the act doesn't depend on the field after this. The
        // empty Status reports no error.
        const Act<StackedGuideDesign> take = [now](StackedGuideDesign& design, Job&) -> Status {
            design.reinforcementThickness = now;
            return {};
        };
        dispatch([this, take] {
            Change(tr("Prosthesis Reinforcement Thickness"), {take});
            ShowFaces();
        });
    };
    AddControls(m_params);
    m_items->addStretch();
    // Must come before ShowFaces, which looks for the running tool and does nothing when there is
    // none.
    StartStepTool<PlaneTool>(Find(ReinforcementPlane));
    ShowFaces();
}

// Ends the tool and deletes the controls while m_params is still there; the QWidget base would
// delete remaining children only after it.
ReinforcementPlanePanel::~ReinforcementPlanePanel() {
    EndStepTool<PlaneTool>();
    for (QWidget* const controls : m_controls) delete controls;
}

void ReinforcementPlanePanel::ShowFaces() const {
    const StackedGuideDesign design = Design();
    // The thickness is shared evenly by both sides of the plane: 1.2 mm gives faces at -0.6 and
    // 0.6 along design.up.
    const double half = design.reinforcementThickness / 2;
    if (auto* const tool = FindStepTool<PlaneTool>()) tool->SetHeights({-half, half}, design.up);
}

/// Of that jaw, with the directions along which they were made.
static std::vector<std::pair<xMeshLabel*, ml::vec3d>> FindWells(const xReconstruction& workflow, int jaw) {
    // Kept in a local so that the design lives as long as the loop refers to its channels. The
    // cast below isn't checked, so this may only be called for a workflow whose first design is a
    // StackedGuideDesign.
    const auto design = workflow.Take().front();
    std::vector<std::pair<xMeshLabel*, ml::vec3d>> wells;
    for (const auto& [tooth, plan] : static_cast<const StackedGuideDesign&>(*design).channels)
        if (xMeshLabel* const well = workflow.Find({Well, tooth}, jaw))
            wells.emplace_back(well, ml::vec3d(plan.seat.axis));
    return wells;
}

void RegisterNaturalPanels() {
    RegisterMeshTool<WellTool>();
    WorkflowPanels::Register("StackedReinforcementPlane",
                             [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
                                 // The cast to a reference throws std::bad_cast if the workflow is
                                 // of another kind, so a wrong registration shows when the panel
                                 // is made.
                                 return new ReinforcementPlanePanel(
                                     dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow), form, parent);
                             });
    WorkflowPanels::Register(
        "StackedNaturalBlockoutTools", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
            return MakeOtherBlockout(workflow, &StackedGuideDesign::naturalBlockout, NaturalAnatomy, NaturalBlockout,
                                     BlockOutNatural,
                                     BlockoutPanel::Thickness{0.1f, 5, 0.01f, QT_TR_NOOP("Shell Thickness")}, parent);
        });
    // Three pages differ only in the object they edit. The role is copied into the lambda because
    // it is called after this loop and its list are gone.
    for (const auto& [panel, role] : {std::pair("StackedNaturalShell", NaturalShell),
                                      {"StackedScallop", Scallop},
                                      {"StackedNaturalProsthesis", Prosthesis}})
        RegisterToolPage(panel, {.object = [role = role](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                                     return workflow.Find({role, 0}, jaw);
                                 },
                                 .panel = MakeEditPanel});
    RegisterToolPage("StackedWells", {.tool = WellTool::Kind,
                                      .object = [](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                                          const auto wells = FindWells(workflow, jaw);
                                          // The first well stands for the page's object; null says
                                          // that this jaw has none.
                                          return wells.empty() ? nullptr : wells.front().first;
                                      },
                                      .started =
                                          [](xReconstruction& workflow, int jaw, xToolBase& tool) {
                                              // The tool gets all wells of the jaw, not just the
                                              // first, each with the axis of its seat. The cast
                                              // relies on the page being registered with
                                              // WellTool::Kind.
                                              for (const auto& [well, axis] : FindWells(workflow, jaw))
                                                  static_cast<WellTool&>(tool).Add(well, axis);
                                          }});
}
