#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/reconstructions/grafts/ToothSegmentation.h"
#include "VexelCAD/reconstructions/segmentation/SegmentationWorkflow.h"
#include "VexelCAD/tools/segmentation/ToothColors.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelView/cad/grafts/GraftPanels.h"
#include "VexelView/cad/segmentation/TSelectCrownSegmentationTeethWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/CtFinder.h"
#include "VexelView/pages/PageForm.h"
#include "ai/head/FindTeeth.h"
#include "ai/head/xBoneSegmentation2.h"
#include "ai/surfaces/SurfaceOf.h"
#include "foundation/widgets/Succeeded.h"

using namespace ToothSegmentation;

namespace {

using Teeth = std::map<int, MeshPtr>;

OfStudy<int> shownJaw(xDocument::Mandible);

/// Each tooth of a jaw as a body of its own. `origin` is where the CT begins.
Result<Teeth> Find(const ai::Ct& ct, bool upper, const ml::vec3d& origin, Job& job) {
    const ai::Jaw side = upper ? ai::Jaw::Upper : ai::Jaw::Lower;
    const auto jaw = xBoneSegmentation2::Segmentation(ct, ai::Models::OfProgram(), side, job);
    if (!jaw) return tl::unexpected(jaw.error());
    const auto numbers = ai::FindTeeth(jaw->grid, jaw->teeth, side, job);
    if (!numbers) return tl::unexpected(numbers.error());
    std::map<int, MeshPtr> teeth;
    for (const auto& [number, part] : ai::PartsOf(jaw->grid, jaw->teeth, *numbers)) {
        auto surface = ai::SurfaceOf(part.grid, part.likely, origin, job);
        if (job.IsCancelled()) return Cancelled();
        if (surface) teeth[number] = std::move(*surface);
    }
    if (teeth.empty()) return Fail(Failure::Kind::NoResult, "No teeth were found in the CT.");
    return teeth;
}

/// Finds the teeth of a jaw; their chart corrects what was found wrongly.
class ToothPanel : public QWidget {
public:
    ToothPanel(Reconstruction<ToothDesign>& workflow, TMainForm& form, QWidget* parent)
        : QWidget(parent), m_workflow(workflow) {
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        if (!xDatasetResampleWidget::GetCt()) {
            page::Text(column, "lblNothing", tr("Teeth are found in a CT. Open the study of one first."))
                ->setWordWrap(true);
            column->addStretch();
            return;
        }
        column->addWidget(
            m_chart = new TSelectCrownSegmentationTeethWidget({xDocument::Maxilla, xDocument::Mandible},
                                                              TSelectCrownSegmentationTeethWidget::CorrectTeeth, this));
        column->addWidget(m_finder = new CtFinder(form, "btnAutomaticSegmentation", tr("Automatic Segmentation"),
                                                  tr("Tooth segmentation...")));
        page::Text(column, "labelProposed",
                   tr("Found by the program: compare the teeth with the slices, and correct their numbers."))
            ->setWordWrap(true);
        column->addStretch(1);
        connect(m_finder, &CtFinder::clicked, this, [this] { FindTeeth(); });
        m_chart->OnJawSwitched = [this](int jaw) { ShowJaw(jaw); };
        m_chart->OnSelectionChanged = [this](int tooth) {
            m_tooth = tooth;
            Follow();
            const Teeth teeth = Get();
            if (const auto chosen = teeth.find(tooth); chosen != teeth.end())
                LookAt(chosen->second->Points(), AroundTooth);
        };
        m_chart->OnToothRemoved = [this](int tooth) { Change(tr("Delete"), Renumber({{tooth, 0}})); };
        m_chart->OnTeethShifted = [this](int from, int to) {
            std::vector<int> own;
            for (const auto& [tooth, mesh] : Get())
                if (JawOf(tooth) == *shownJaw) own.push_back(tooth);
            const auto numbers = SegmentationWorkflow::ShiftTeeth(own, from, to);
            m_tooth = numbers.at(from);
            Change(tr("Shift Teeth"), Renumber(numbers));
        };
        ShowJaw(*shownJaw);
    }

private:
    Teeth Get() const { return TeethOf(m_workflow.Take().front()); }
    void ShowJaw(int jaw) {
        if (*shownJaw != jaw) m_tooth = 0;
        m_chart->ShowJaw(*shownJaw = jaw);
        Follow();
    }
    void Follow() {
        std::vector<int> found;
        for (const auto& [tooth, mesh] : Get()) {
            found.push_back(tooth);
            if (xMeshLabel* const object = m_workflow.Find({SegmentedTooth, tooth}))
                object->SetColor(GetToothColor(tooth, tooth == m_tooth), false);
        }
        m_chart->SetTeeth({}, found, m_tooth);
    }
    void Change(const QString& what, const Act<ToothDesign>& act) {
        Succeeded(m_workflow.Change(what, {act}), what);
        Follow();
    }
    void FindTeeth() {
        const bool upper = *shownJaw == xDocument::Maxilla;
        const ml::vec3d origin(xDatasetResampleWidget::GetCt()->GetOrigin());
        m_finder->Start([=](const ai::Ct& ct, Job& job) { return Find(ct, upper, origin, job); },
                        [=, this](const Teeth& teeth) {
                            const bool first = Get().empty();
                            Change(tr("Automatic Segmentation"), TakeTeeth(upper, teeth));
                            if (first) xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
                        });
    }

    Reconstruction<ToothDesign>& m_workflow;
    TSelectCrownSegmentationTeethWidget* m_chart = nullptr;
    CtFinder* m_finder = nullptr;
    int m_tooth = 0;
};

std::vector<xVisualObject*> FindObjects(const xReconstruction& workflow, int jaw) {
    std::vector<xVisualObject*> found;
    for (const auto& [number, tooth] :
         TeethOf(dynamic_cast<const Reconstruction<ToothDesign>&>(workflow).Take().front()))
        if (auto* const object = workflow.Find({SegmentedTooth, number}, jaw)) found.push_back(object);
    return found;
}

}  // namespace

void RegisterToothPanels() {
    WorkflowPanels::Register(
        "ToothSegmentation", [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
            return new ToothPanel(dynamic_cast<Reconstruction<ToothDesign>&>(workflow), form, parent);
        });
    RegisterToolPage("ToothModeling", {.object = [](const xReconstruction& workflow, int jaw) -> xVisualObject* {
                                           const auto teeth = FindObjects(workflow, jaw);
                                           return teeth.empty() ? nullptr : teeth.front();
                                       },
                                       .panel = MakeEditPanel,
                                       .pieces = &SegmentedTooth,
                                       .others =
                                           [](const xReconstruction& workflow, int jaw) {
                                               auto teeth = FindObjects(workflow, jaw);
                                               if (!teeth.empty()) teeth.erase(teeth.begin());
                                               return teeth;
                                           }});
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{SegmentedTooth, QObject::tr("Tooth")}},
               QObject::tr("The segmented teeth are in the plan."));
    });
}
