/*
 * Ties the design of stacked guides to the planning window: its tools, the panels of its steps,
 * the questions asked between steps and the handover at the end. RegisterStackedGuides enters all
 * of these by name or by the element of a workflow table, and they are called later with the
 * workflow at hand. Two tables, the usual set and the reduction, share the same design type and
 * the same callbacks, so the callbacks look at the design or the element to tell them apart.
 * Material from the plan comes in through stackedmaterial and finished guides go back through
 * HandOver.
 */
#include "VexelView/cad/stackedguides/StackedGuidePage.h"

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/stackedguides/PinHoleModel.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginAbutmentIndexesWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginConnectingConesWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginCuttingPlanesWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginGuideCuttingLimitsWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginPinSupportsConnectorsWidget.h"
#include "VexelView/cad/guides/GuidePanel.h"
#include "VexelView/cad/guides/GuideSupports.h"
#include "VexelView/cad/stackedguides/BarsPanel.h"
#include "VexelView/cad/stackedguides/CarrierPanel.h"
#include "VexelView/cad/stackedguides/ChooseProsthesis.h"
#include "VexelView/cad/stackedguides/ConesPanel.h"
#include "VexelView/cad/stackedguides/FinishPanels.h"
#include "VexelView/cad/stackedguides/GuidesPanel.h"
#include "VexelView/cad/stackedguides/IndexesPanel.h"
#include "VexelView/cad/stackedguides/NaturalPanels.h"
#include "VexelView/cad/stackedguides/OutlinePanel.h"
#include "VexelView/cad/stackedguides/PlanesPanel.h"
#include "VexelView/cad/stackedguides/ReductionPanels.h"
#include "VexelView/cad/stackedguides/ScanPanel.h"
#include "VexelView/cad/stackedguides/ShellPanel.h"
#include "VexelView/cad/stackedguides/StackedMaterial.h"
#include "VexelView/cad/stackedguides/SupportPanels.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/EndLabels.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace StackedGuideWorkflow;

namespace {

// Needs at least one entry in `known`, whose first element decides the wording for the whole list.
std::optional<int> Choose(const std::vector<xReconstruction*>& known, TMainForm& form) {
    const bool isReduction = known.front()->GetElementName() == ReductionTable().element;
    const auto chosen = TSelectActiveReconstructionWidget::AskForKnown(
        known,
        isReduction ? QObject::tr("BRG Reconstruction already exists.")
                    : QObject::tr("VeruraZEDOZ reconstruction already exists."),
        isReduction ? QObject::tr("BRG") : QObject::tr("VeruraZEDOZ"), &form);
    // Only an id from 0 up names a reconstruction to go on with, and that one is brought up to
    // date with the plan before its id is returned. No answer and a negative answer are passed on
    // untouched for the caller to interpret.
    if (chosen && *chosen >= 0)
        stackedmaterial::FollowPlan(
            dynamic_cast<xReconstruction&>(*xDocument::GetInstance()->GetReconstructionById(*chosen)), form);
    return chosen;
}

/// The plan's one is there already.
bool MayTakeProsthesis(xReconstruction& workflow, TMainForm& form) {
    const QString title = QObject::tr("Select Prosthesis");
    const MeshPtr prosthesis = ChooseProsthesis(title, QObject::tr("Import Prosthesis"), form);
    // A chosen prosthesis still counts as a refusal when the design can't take it, so the step
    // goes ahead only after the change has succeeded.
    if (prosthesis)
        return Succeeded(workflow.Change(title, {Workflow<StackedGuideDesign>::Any(SetProsthesis(prosthesis))}), title);
    xError::ShowError(QObject::tr("Prosthesis has to be selected first."), QObject::tr("Wizard Error"));
    return false;
}

// Giving up the choice returns false without a message, unlike in MayTakeProsthesis, where the
// user is told that a prosthesis is required.
bool MayTakePinHoleModel(xReconstruction& workflow, TMainForm& form) {
    const QString title = QObject::tr("Select Pin Hole Model");
    const MeshPtr scan = ChooseSurface(title, QObject::tr("Import Pin Hole Model"),
                                       {Roles::Model.type, BonePiece.type, BoneBase.type, Prosthesis.type}, form);
    return scan &&
           Succeeded(workflow.Change(title, {Workflow<StackedGuideDesign>::Any(PinHoleModel::SetScan(scan))}), title);
}

/// The pins of the plan have to fit the kind of guide, which may need a prosthesis.
bool MayTake(xReconstruction& workflow, TMainForm& form, int choice) {
    // Works on a copy of the design as it is before the step. The questions below are tried in
    // order and the first that applies gives the whole answer, so a step that needs a prosthesis
    // is not asked about pins as well.
    const StackedGuideDesign design = dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow).Take().front();
    if (NeedsProsthesis(design, workflow.GetWizardStep(), choice)) return MayTakeProsthesis(workflow, form);
    if (design.isReduction && workflow.GetWizardStep() == CreatePinGuide) return ChooseBoneProsthesis(workflow, form);
    if (LeadsToPinHoleModel(workflow.GetWizardStep(), choice)) return MayTakePinHoleModel(workflow, form);
    // From here on only the pins are left to check, and they matter at this one step; all others
    // may go ahead.
    if (workflow.GetWizardStep() != PathOfInsertion) return true;
    // A kind that was settled earlier wins over the one that `choice` stands for, so the pins are
    // measured against the guides that will really be made.
    const QString unfit = FindUnfitPins(design, design.isKindKnown ? design.kind : KindOf(design, choice).first);
    if (!unfit.isEmpty()) xError::ShowError(unfit, QObject::tr("Error"));
    return unfit.isEmpty();
}

// MayLeave can stop this before anything reaches the plan. The layout changes last, when the
// export page has the guides to work with.
void HandOver(xReconstruction& workflow, TMainForm& form) {
    const StackedGuideDesign design = dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow).Take().front();
    if (!MayLeave(design, form)) return;
    ToPlan(workflow, form, GuidesToExport(design),
           QObject::tr("The guides are in the plan. Their files are written on the export page."));
    form.LayoutManager->SetLayoutType(_WIZARD_REPORTS_EXPORT);
}

// The cast is to a reference, so a workflow of another design type throws std::bad_cast here
// instead of giving the panel a wrong object. Names must match those by which the steps ask for
// their panel.
template <class Panel>
void RegisterPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow), form, parent);
    });
}

// The lambda keeps the bare pointer `tools` for as long as the panel is registered. Pass string
// literals, as below, not the characters of a temporary string.
void RegisterScanPanel(const char* name, const char* tools) {
    WorkflowPanels::Register(name, [tools](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new ScanPanel(dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow), form, parent, tools);
    });
}

}  // namespace

void RegisterStackedGuides() {
    RegisterMeshTool<xVadoraPluginCuttingPlanesWidget>();
    RegisterMeshTool<xVadoraPluginPinSupportsConnectorsWidget>();
    RegisterMeshTool<xVadoraPluginConnectingConesWidget>();
    RegisterMeshTool<xVadoraPluginGuideCuttingLimitsWidget>();
    RegisterMeshTool<xVadoraPluginAbutmentIndexesWidget>();
    // This registers the tools under the name that "StackedBlockout" hands to its ScanPanel two
    // lines below; the two strings have to stay equal.
    RegisterBlockoutPanel<StackedGuideDesign>("StackedBlockoutTools");
    RegisterScanPanel("StackedObject", "ObjectEdit");
    RegisterScanPanel("StackedBlockout", "StackedBlockoutTools");
    RegisterScanPanel("StackedNaturalBlockout", "StackedNaturalBlockoutTools");
    RegisterReductionPanels();
    RegisterNaturalPanels();
    RegisterPanel<GuidesPanel>("StackedGuides");
    RegisterPanel<PlanesPanel>("StackedPlanes");
    RegisterPanel<ShellPanel>("StackedShell");
    RegisterPanel<PinSupportsPanel>("StackedPins");
    RegisterPanel<SleeveSupportsPanel>("StackedSleeves");
    RegisterPanel<OutlinePanel>("StackedOutline");
    RegisterPanel<CarrierPanel>("StackedCarrier");
    RegisterPanel<ConesPanel>("StackedCones");
    RegisterPanel<IndexesPanel>("StackedIndexes");
    RegisterPanel<ProsthesisPanel>("StackedProsthesis");
    RegisterPanel<EditGuidesPanel>("StackedEdit");
    RegisterPanel<ExportGuidesPanel>("StackedExport");
    RegisterPanel<BarsPanel>("StackedBars");
    EndLabels::Register(ReductionTable().element, QObject::tr("Export BRG Guides To Planner"));
    // Both elements get the same two functions. MayTake reads isReduction from the design where
    // the sets differ, so a new difference belongs there and not in a second registration.
    for (const auto* const table : {&Table(), &ReductionTable()}) {
        WorkflowPanels::RegisterEnd(table->element, HandOver);
        WorkflowPanels::RegisterQuestion(table->element, MayTake);
    }
    // Runs with a form, once for each window it is applied to, and therefore must cope with tabs
    // that exist already.
    RegisterPlannerPart("stacked guides", 61, [](TMainForm& form) {
        struct Set {
            const Workflow<StackedGuideDesign>& table;
            TLayoutType layout;
            TabWidgetTab tab;
            QString name;
        };
        for (const Set& set :
             {Set{Table(), _WIZARD_CAD_VADORA_PLUGIN, TabWidgetTab{33}, QObject::tr("VeruraZEDOZ") + "™"},
              Set{ReductionTable(), _WIZARD_CAD_BRG_PLUGIN, TabWidgetTab{35}, QObject::tr("BRG")}}) {
            TMainTabWidget& tabs = *form.MainTabWidget;
            // The Design tab is shared. Whoever comes first adds it, and the second round of this
            // loop finds it there and only puts its own button below it.
            if (!tabs.getTabButton(TabWidgetTab::Design))
                tabs.addTabSubmenuButton(QObject::tr("Design"), TabWidgetTab::Design, Icon("ik_design"));
            tabs.addTabButton(TabWidgetTab::Design, set.name, set.name, set.tab, Icon("ik_guide"));
            // The callbacks outlive `set`, which ends with the loop, so `asks` is copied out of it
            // now. `form` is held by reference and has to outlive the page. Only the first set
            // asks for the kind of guide; the reduction begins without that question.
            TWorkflowPage::Add(
                form, {.layout = set.layout, .tab = set.tab, .autosave = false, .cadMode = TMode::CAD_PLUGINS},
                {set.table.element,
                 [&form, asks = set.layout == _WIZARD_CAD_VADORA_PLUGIN] { return stackedmaterial::Take(form, asks); },
                 [&form](const auto& known) { return Choose(known, form); },
                 [&form](const xReconstruction& workflow) { stackedmaterial::KeepSources(workflow, form); }});
        }
    });
}
