#include "VexelView/cad/segmentation/SegmentationPanel.h"

#include <QVBoxLayout>

#include <vtkBoundingBox.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

namespace {

/// They stay from step to step, and when undo makes the panel anew.
int lastTooth = 0, lastJaw = -1;
constexpr double surroundings = 4;  // mm

std::vector<int> Jaws(const SegmentationReconstruction& workflow) {
    std::vector<int> jaws;
    for (const SegmentationDesign& design : workflow.Take()) jaws.push_back(design.jaw);
    return jaws;
}

}  // namespace

SegmentationPanel::SegmentationPanel(SegmentationReconstruction& workflow,
                                     TSelectCrownSegmentationTeethWidget::CrownSelectionMode mode, QWidget* parent)
    : QWidget(parent),
      m_workflow(workflow),
      m_items(new QVBoxLayout(this)),
      m_chart(new TSelectCrownSegmentationTeethWidget(Jaws(workflow), mode, this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    m_items->addWidget(m_chart);
    const std::vector<int> jaws = Jaws(workflow);
    if (!std::count(jaws.begin(), jaws.end(), lastJaw)) lastJaw = jaws.front(), lastTooth = 0;
    m_chart->OnSelectionChanged = [this](int tooth) {
        Choose(tooth);
        LookAtTooth();
    };
    m_chart->OnJawSwitched = [this](int jaw) { ShowJaw(jaw); };
}

int SegmentationPanel::Tooth() const {
    return lastTooth;
}

int SegmentationPanel::Jaw() const {
    return lastJaw;
}

void SegmentationPanel::Choose(int tooth) {
    lastTooth = tooth;
    Follow();
}

/// The other one would cover the teeth; the tree of objects shows it again.
void SegmentationPanel::ShowJaw(int jaw) {
    if (jaw != std::exchange(lastJaw, jaw)) lastTooth = 0;
    m_chart->ShowJaw(jaw);
    m_workflow.WizardShow();
    for (const SegmentationDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (design.jaw != jaw)
                if (xMeshLabel* const object = m_workflow.Find(part, design.jaw)) object->SetVisibility(false, false);
    const bool upper = jaw == xDocument::Maxilla;
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    if (view && (view->GetCamera()->GetDirectionOfProjection()[2] > 0) != upper)
        view->SetViewOrientation(upper ? TViewOrientation::Bottom : TViewOrientation::Top);
    Follow();
}

void SegmentationPanel::LookAtTooth() const {
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    const SegmentationDesign design = Design();
    xPolyData* const scan = design.Mesh(Roles::Model);
    const ToothLabels& labels = design.Labels();
    if (!view || !scan || labels.size() != scan->Points().size()) return;
    vtkBoundingBox box;
    for (std::size_t i = 0; i < labels.size(); ++i)
        if (labels[i] == lastTooth) box.AddPoint(ml::vec3d(scan->Points()[i]).data());
    if (!lastTooth || !box.IsValid()) return;
    box.Inflate(surroundings);
    double bounds[6];
    box.GetBounds(bounds);
    view->OnResetView(bounds);
}

void SegmentationPanel::Change(const QString& what, const Act<SegmentationDesign>& act) {
    const Status done = m_workflow.Change(what, {act});
    if (!done && done.error().kind != Failure::Kind::Cancelled)
        xError::ShowError(QString::fromStdString(done.error().text), what);
    Follow();
}
