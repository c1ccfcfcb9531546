#include <QVBoxLayout>

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/grafts/BoneSegmentation.h"
#include "VexelCAD/tools/bones/xBoneSegmentationWidget.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelView/cad/grafts/GraftPanels.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace BoneSegmentation;

namespace {

class BonePanel : public QWidget, public qv::enable_dispatch_t {
public:
    BonePanel(Reconstruction<BoneDesign>& workflow, QWidget* parent) : QWidget(parent) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        if (xDatasetResampleWidget::GetCt()) {
            auto* const controls = new TActiveToolWidget(this);
            controls->SetEnabledFor({xBoneSegmentationWidget::Kind});
            column->addWidget(controls);
            // The tool must find the panel on the screen.
            dispatch([&workflow] { Start(workflow); });
        } else {
            page::Text(column, "lblNothing", tr("Bones are found in a CT. Open the study of one first."))
                ->setWordWrap(true);
        }
        column->addStretch();
    }
    ~BonePanel() override { EndStepTool<xBoneSegmentationWidget>(); }

private:
    static void Start(Reconstruction<BoneDesign>& workflow) {
        xDocument::GetInputMode()->SetTool(xBoneSegmentationWidget::Kind);
        auto* const tool = FindStepTool<xBoneSegmentationWidget>();
        if (!tool) return;
        tool->SetSeeds(workflow.Take().front().seeds);
        tool->Segment = [&workflow](const BoneWindow& window, const std::vector<BoneSeed>& seeds) {
            const vtkSmartPointer<vtkImageData> ct = xDatasetResampleWidget::GetCt();
            const bool first = !workflow.Find({Bone, 1});
            const Status made = workflow.Change(tr("Segment Bone"), {BoneSegmentation::Segment(ct, window, seeds)});
            if (Succeeded(made, tr("Bone Segmentation")) && first)
                xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
        };
    }
};

}  // namespace

void RegisterBonePanels() {
    WorkflowPanels::Register("BoneSegmentation",
                             [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
                                 return new BonePanel(dynamic_cast<Reconstruction<BoneDesign>&>(workflow), parent);
                             });
    RegisterToolPage("BoneModeling", {.object =
                                          [](const xReconstruction& workflow, int jaw) {
                                              return workflow.Find({Bone, 1}, jaw);
                                          },
                                      .panel = MakeEditPanel});
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Bone, QObject::tr("Bone Surface")}}, QObject::tr("The bones are in the plan."));
    });
}
