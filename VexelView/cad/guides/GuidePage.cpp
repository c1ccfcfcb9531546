#include "VexelView/cad/guides/GuidePage.h"

#include "VexelCAD/library/guides/SurgicalGuide.h"
#include "VexelView/cad/guides/BodyPanel.h"
#include "VexelView/cad/guides/UndercutPanel.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/xError.h"

namespace {

constexpr auto guideName = "Surgical Guide";

/// Where the sleeves of implants stand, or else the side that the scan shows: an upper jaw is worked on from below.
bool IsUpper(const TMainForm& form, const TImplant& scan, const std::vector<PlannedSleeve>& sleeves) {
    double up = 0;
    for (const PlannedSleeve& planned : sleeves)
        if (!planned.IsPin) up -= planned.Support.Sleeve.Direction.z;
    if (std::abs(up) < 0.3) up = planmesh::Facing(scan.GetPolyObjectVTK()->Mesh()).z;
    return std::abs(up) < 0.1 ? form.IsMaxillaOrientation() : up < 0;
}

Result<WorkflowCase> Begin(TMainForm& form) {
    const TImplant* const scan = FindGuideScan(form);
    if (!scan)
        return Fail(Failure::Kind::NotFound,
                    QObject::tr("A surgical guide is made on a scan of the jaw. Import one first.").toStdString());
    const auto sleeves = GuideSupports(form);
    if (!sleeves) return tl::unexpected(sleeves.error());
    WorkflowCase begin;
    (IsUpper(form, *scan, *sleeves) ? begin.upperJaw : begin.lowerJaw) = planmesh::InPatient(*scan, *form.Volume());
    return begin;
}

Result<MeshPtr> Finished(xReconstruction& workflow, TMainForm& form, QString& plan) {
    const GuideDesign design = dynamic_cast<Reconstruction<GuideDesign>&>(workflow).Take().front();
    xPolyData* const guide = design.Mesh(GuideWorkflow::Guide);
    if (!guide) return Fail(Failure::Kind::BadInput, QObject::tr("Create the guide first.").toStdString());
    if (const QStringList changes = FindGuideChanges(design, form); !changes.isEmpty())
        return Fail(Failure::Kind::BadInput,
                    QObject::tr("The plan changed since the guide was created: %1. Create the guide anew.")
                        .arg(changes.join(", "))
                        .toStdString());
    const auto sleeves = GuideSupports(form);
    if (!sleeves) return tl::unexpected(sleeves.error());
    plan = design.plan;
    // Windows may have taken a sleeve's hold.
    return RunWithProgress(QObject::tr(guideName), [&](Job& job) {
        return FinishGuide(guide, SupportsOf(*sleeves), {}, {}, job).map([](xPolyDataPtr&& made) {
            return MeshPtr(std::move(made));
        });
    });
}

/// The plan gets the guide in place of the one before.
void HandOver(xReconstruction& workflow, TMainForm& form) {
    QString plan;
    const auto mesh = Finished(workflow, form, plan);
    if (!mesh) {
        if (mesh.error().kind != Failure::Kind::Cancelled)
            xError::ShowError(QString::fromStdString(mesh.error().text), QObject::tr(guideName));
        return;
    }
    for (TImplant* const object : planmesh::All(form))
        if (object->GetName() == guideName && !object->GetGuidePlan().isEmpty())
            form.Item3DCollection->DeleteItem(object, true);
    if (TImplant* const guide = planmesh::Add(form, **mesh, guideName, Qt::white)) guide->SetGuidePlan(plan);
    form.OnChangeItemCount();
    form.LayoutManager->SetLayoutType(_WIZARD_REPORTS_EXPORT);
}

template <class Panel>
void RegisterPanel(const char* name) {
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<Reconstruction<GuideDesign>&>(workflow), form, parent);
    });
}

}  // namespace

void RegisterGuideDesign() {
    RegisterPanel<UndercutPanel>("GuideUndercut");
    RegisterPanel<BodyPanel>("GuideBody");
    WorkflowPanels::RegisterEnd(GuideWorkflow::Table.element, HandOver);
    RegisterPlannerPart("guide", 60, [](TMainForm& form) {
        xVexelCADPlanner* const cad = xVexelCADPlanner::Of(form);
        if (!cad) return;
        TMainTabWidget& tabs = *form.MainTabWidget;
        tabs.addTabButton(QObject::tr("Surgical Guide"), TabWidgetTab::GuideDesign, Icon("ik_guide"));
        tabs.addWizard(new TWorkflowPage(form, *cad,
                                         {_WIZARD_CAD_GUIDE_DESIGN, TMode::CAD_SURGICAL_GUIDE,
                                          GuideWorkflow::Table.element, [&form] { return Begin(form); }}),
                       _WIZARD_CAD_GUIDE_DESIGN);
        tabs.showWizardOnTab(TabWidgetTab::GuideDesign, _WIZARD_CAD_GUIDE_DESIGN);
    });
}
