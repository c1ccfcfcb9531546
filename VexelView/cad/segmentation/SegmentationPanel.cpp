/*
 * Keeps the chart of teeth, the chosen tooth and jaw, and the view in step for the panels of the
 * crown segmentation. The choice lives outside the panel, in lastTooth and lastJaw, so a new panel
 * starts where the previous one was. Clicks on the chart arrive in Choose or ShowJaw, and these,
 * like Change, end in Follow, where the derived panel redraws itself.
 */
#include "VexelView/cad/segmentation/SegmentationPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelView/cad/workflows/JawView.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// They stay from step to step, and when undo makes the panel anew.
OfStudy<int> lastTooth, lastJaw(-1);
constexpr double surroundings = 4;  // mm

std::vector<int> Jaws(const SegmentationReconstruction& workflow) {
    std::vector<int> jaws;
    for (const SegmentationDesign& design : workflow.Take()) jaws.push_back(design.jaw);
    return jaws;
}

}  // namespace

// Follow is still pure virtual while this runs, so nothing is shown yet; a derived constructor can
// call ShowJaw once its own parts exist.
SegmentationPanel::SegmentationPanel(SegmentationReconstruction& workflow,
                                     TSelectCrownSegmentationTeethWidget::CrownSelectionMode mode, QWidget* parent)
    : QWidget(parent),
      m_workflow(workflow),
      m_items(new QVBoxLayout(this)),
      m_chart(new TSelectCrownSegmentationTeethWidget(Jaws(workflow), mode, this)) {
    m_items->setContentsMargins(0, 0, 0, 0);
    m_items->addWidget(m_chart);
    const std::vector<int> jaws = Jaws(workflow);
    // A jaw that this workflow doesn't have, such as the initial -1, gives way to the first one.
    // That takes at least one design.
    if (!std::count(jaws.begin(), jaws.end(), *lastJaw)) *lastJaw = jaws.front(), *lastTooth = 0;
    m_chart->OnSelectionChanged = [this](int tooth) {
        Choose(tooth);
        LookAtTooth();
    };
    m_chart->OnJawSwitched = [this](int jaw) { ShowJaw(jaw); };
}

int SegmentationPanel::Tooth() const {
    return *lastTooth;
}

int SegmentationPanel::Jaw() const {
    return *lastJaw;
}

void SegmentationPanel::Choose(int tooth) {
    *lastTooth = tooth;
    Follow();
}

void SegmentationPanel::ShowJaw(int jaw) {
    // The tooth is forgotten only when the jaw really changes; showing the same jaw again keeps
    // it.
    if (jaw != std::exchange(*lastJaw, jaw)) *lastTooth = 0;
    m_chart->ShowJaw(jaw);
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
    Follow();
}

void SegmentationPanel::LookAtTooth() const {
    const SegmentationDesign design = Design();
    xPolyData* const scan = design.Mesh(Roles::Model);
    const ToothLabels& labels = design.Labels();
    // Labels belong to points by index, so they are used only when both counts agree.
    if (!*lastTooth || !scan || labels.size() != scan->Points().size()) return;
    std::vector<ml::vec3f> crown;
    for (std::size_t i = 0; i < labels.size(); ++i)
        if (labels[i] == *lastTooth) crown.push_back(scan->Points()[i]);
    LookAt(crown, surroundings);
}

void SegmentationPanel::Change(const QString& what, const Act<SegmentationDesign>& act) {
    Succeeded(m_workflow.Change(what, {act}), what);
    // Runs after a failure too, so the chart shows what the design really holds.
    Follow();
}
