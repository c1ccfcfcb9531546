#include "VexelView/cad/stackedguides/StackedGuidePage.h"

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/bars/BarWorkflow.h"
#include "VexelCAD/tools/bars/xBarConstructionWidget.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginConnectingConesWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginCuttingPlanesWidget.h"
#include "VexelCAD/tools/stackedguides/xVadoraPluginPinSupportsConnectorsWidget.h"
#include "VexelView/cad/guides/GuidePanel.h"
#include "VexelView/cad/guides/GuideSupports.h"
#include "VexelView/cad/stackedguides/ConesPanel.h"
#include "VexelView/cad/stackedguides/FinishPanels.h"
#include "VexelView/cad/stackedguides/OutlinePanel.h"
#include "VexelView/cad/stackedguides/PlanesPanel.h"
#include "VexelView/cad/stackedguides/ShellPanel.h"
#include "VexelView/cad/stackedguides/SupportPanels.h"
#include "VexelView/cad/workflows/AskForMesh.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/PlannedImplants.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace StackedGuideWorkflow;

namespace {

std::shared_ptr<const StackedPlan> TakePlan(std::vector<PlannedSleeve>& sleeves) {
    auto plan = std::make_shared<StackedPlan>();
    for (PlannedSleeve& planned : sleeves) {
        StackedSite& site = plan->sites[planned.Number];
        site.name = QString::fromStdString(planned.Support.Name);
        site.sleeveMaker = planned.SleeveMaker;
        site.sleeveModel = planned.SleeveName;
        site.isPin = planned.IsPin;
        site.sleeve = planned.Support.Sleeve;
        site.sleeveDiameter = site.holeDiameter = static_cast<float>(planned.SeatDiameter);
        const auto put = [&](const Role& role, int number, xPolyDataPtr& mesh) {
            if (mesh) plan->bodies[{role, number}] = MeshPtr(std::move(mesh));
        };
        put(planned.IsPin ? Pin : Implant, planned.Number, planned.Body);
        put(Sleeve, planned.Number, planned.Sleeve);
        put(Hole, planned.Number, planned.Hole);
        for (int number = planned.Number; xPolyDataPtr & bore : planned.Bores) {
            put(Bore, number, bore);
            number += NextBore;
        }
    }
    return plan;
}

Result<WorkflowCase> Begin(TMainForm& form) {
    const auto scans = FindGuideScans(form);
    if (scans.empty())
        return Fail(
            Failure::Kind::NotFound,
            QObject::tr("These guides are made on a scan of the jaw, or on its bone. Import one first.").toStdString());
    WorkflowCase begin;
    begin.isUpper = IsForUpperJaw(form, *scans.front());
    auto sleeves = GuideSupports(form, begin.isUpper);
    if (!sleeves) return tl::unexpected(sleeves.error());
    begin.stackedPlan = TakePlan(*sleeves);
    begin.implants = TakePlannedImplants(form);
    if (const TSurface* const prosthesis = FindProsthesis(form))
        begin.prosthesis = planmesh::InCad(*prosthesis, *form.Volume());
    (begin.isUpper ? begin.upperJaw : begin.lowerJaw) = planmesh::InCad(*scans.front(), *form.Volume());
    return begin;
}

/// They are for the same as other guides.
void KeepSources(const xReconstruction& workflow, const TMainForm& form) {
    const TSurface* const scan = FindGuideScans(form).front();
    const auto& plan = static_cast<const TItem3DCollection&>(*form.Item3DCollection);
    PlanLink::Of(workflow).sources =
        sources::OfGuide(plan, {scan, FindProsthesis(form)}, IsForUpperJaw(form, *scan)).ToText();
}

std::optional<int> Choose(const std::vector<xReconstruction*>& known, TMainForm& form) {
    const bool isReduction = known.front()->GetElementName() == ReductionTable().element;
    return TSelectActiveReconstructionWidget::AskForKnown(
        known,
        isReduction ? QObject::tr("BRG Reconstruction already exists.")
                    : QObject::tr("VeruraZEDOZ reconstruction already exists."),
        isReduction ? QObject::tr("BRG") : QObject::tr("VeruraZEDOZ"), &form);
}

/// The tool shows the design as it is, and each edit becomes a step of it.
void StartLaying(xReconstruction& workflow, int, xToolBase& started) {
    auto& own = dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow);
    auto& tool = static_cast<xBarConstructionWidget&>(started);
    const auto show = [&own, &tool] {
        const StackedGuideDesign design = own.Take().front();
        tool.SetPath(design.bar, ml::vec3f(LevelsOf(design).Reduction.z), 2);
    };
    tool.Follow = [up = ml::vec3f(LevelsOf(own.Take().front()).Reduction.z)](const BarPath& path) {
        return BarWorkflow::Sweep(path, up);
    };
    tool.Keep = [&own, show](const BarPath& path) {
        const QString what = QObject::tr("Bar Construction");
        Succeeded(own.Change(what, {LayBar(path)}), what);
        show();
    };
    show();
}

/// The plan's one is there already.
bool MayTakeProsthesis(xReconstruction& workflow) {
    const QString title = QObject::tr("Import Prosthesis");
    const MeshPtr prosthesis = AskForMesh(title);
    if (prosthesis)
        return Succeeded(workflow.Change(title, {Workflow<StackedGuideDesign>::Any(SetProsthesis(prosthesis))}), title);
    xError::ShowError(QObject::tr("Prosthesis has to be selected first."), QObject::tr("Wizard Error"));
    return false;
}

/// The pins of the plan have to fit the kind of guide, which may need a prosthesis.
bool MayTake(xReconstruction& workflow, TMainForm&, int choice) {
    const StackedGuideDesign design = dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow).Take().front();
    if (NeedsProsthesis(design, workflow.GetWizardStep(), choice)) return MayTakeProsthesis(workflow);
    if (workflow.GetWizardStep() != PathOfInsertion) return true;
    const QString unfit = FindUnfitPins(design, KindOf(design, choice).first);
    if (!unfit.isEmpty()) xError::ShowError(unfit, QObject::tr("Error"));
    return unfit.isEmpty();
}

void HandOver(xReconstruction& workflow, TMainForm& form) {
    const StackedGuideDesign design = dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow).Take().front();
    if (!MayLeave(design, form)) return;
    ToPlan(workflow, form, GuidesToExport(design),
           QObject::tr("The guides are in the plan. Their files are written on the export page."));
    form.LayoutManager->SetLayoutType(_WIZARD_REPORTS_EXPORT);
}

template <class Panel>
void RegisterPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<Reconstruction<StackedGuideDesign>&>(workflow), form, parent);
    });
}

}  // namespace

void RegisterStackedGuides() {
    RegisterMeshTool<xVadoraPluginCuttingPlanesWidget>();
    RegisterMeshTool<xVadoraPluginPinSupportsConnectorsWidget>();
    RegisterMeshTool<xVadoraPluginConnectingConesWidget>();
    RegisterBlockoutPanel<StackedGuideDesign>("StackedBlockout");
    RegisterPanel<PlanesPanel>("StackedPlanes");
    RegisterPanel<ShellPanel>("StackedShell");
    RegisterPanel<PinSupportsPanel>("StackedPins");
    RegisterPanel<SleeveSupportsPanel>("StackedSleeves");
    RegisterPanel<OutlinePanel>("StackedOutline");
    RegisterPanel<ConesPanel>("StackedCones");
    RegisterPanel<ProsthesisPanel>("StackedProsthesis");
    RegisterPanel<EditGuidesPanel>("StackedEdit");
    RegisterPanel<ExportGuidesPanel>("StackedExport");
    RegisterToolPage("StackedBars",
                     {.tool = xBarConstructionWidget::Kind,
                      .object = [](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                          return workflow.Find({Bar, 0}, jaw);
                      },
                      .nothing = QObject::tr("The guide holds this sleeve support without a connector."),
                      .started = StartLaying});
    for (const auto* const table : {&Table(), &ReductionTable()}) {
        WorkflowPanels::RegisterEnd(table->element, HandOver);
        WorkflowPanels::RegisterQuestion(table->element, MayTake);
    }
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
            if (!tabs.getTabButton(TabWidgetTab::Design))
                tabs.addTabSubmenuButton(QObject::tr("Design"), TabWidgetTab::Design, Icon("ik_design"));
            tabs.addTabButton(TabWidgetTab::Design, set.name, set.name, set.tab, Icon("ik_guide"));
            TWorkflowPage::Add(form,
                               {.layout = set.layout, .tab = set.tab, .autosave = false, .cadMode = TMode::CAD_PLUGINS},
                               {set.table.element, [&form] { return Begin(form); },
                                [&form](const auto& known) { return Choose(known, form); },
                                [&form](const xReconstruction& workflow) { KeepSources(workflow, form); }});
        }
    });
}
