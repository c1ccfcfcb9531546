/*
 * Shows the finished crowns, exports them with the gingiva as STL, and registers the panels of all
 * segmentation steps. The panel only reads the design: Follow lists the crowns of the current jaw,
 * while Export gathers the parts of every jaw. Registration ties step names to panel classes, and
 * adds a question and a closing action for the whole workflow.
 */
#include <vtkPointData.h>

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/io/ArrayNames.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationCurveEditWidget.h"
#include "VexelView/cad/segmentation/SegmentationPanel.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"

using namespace SegmentationWorkflow;

SegmentedCrownsPanel::SegmentedCrownsPanel(SegmentationReconstruction& workflow, TMainForm& form, QWidget* parent)
    : SegmentationPanel(workflow, TSelectCrownSegmentationTeethWidget::SelectCrown, parent) {
    QToolButton* const save = page::Button(m_items, "btnExportCrowns", tr("Export STL"));
    connect(
        save, &QToolButton::clicked, this, [this, &form] { Export(form); }, Qt::QueuedConnection);
    m_items->addStretch(1);
    // Crowns get the colour of their tooth, unless the design asks for the scan's colours and the
    // mesh really carries them.
    for (const SegmentationDesign& design : workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == Crown && !(design.scanColors && mesh->GetPointData()->HasArray(xArrayNames::Colors)))
                if (xMeshLabel* const crown = workflow.Find(part)) crown->SetColor(GetToothColor(part.second), false);
    // Comes last because it calls Follow, which fills the chart with the crowns.
    ShowJaw(Jaw());
}

void SegmentedCrownsPanel::Follow() {
    std::vector<int> crowns;
    for (const auto& [part, mesh] : Design().meshes)
        if (part.first == Crown) crowns.push_back(part.second);
    // No teeth are passed as wanted, since this step only chooses among crowns that exist.
    m_chart->SetTeeth({}, crowns, Tooth());
}

/// A file for each crown, by its number, and one for each jaw's gingiva.
void SegmentedCrownsPanel::Export(TMainForm& form) const {
    std::vector<ExportPart> parts;
    const auto designs = m_workflow.Take();
    for (const SegmentationDesign& design : designs)
        for (const auto& [part, mesh] : design.meshes) {
            // The name follows the numbering that the user has set: tooth 26 is called 14 with US
            // numbers.
            if (part.first == Crown) parts.push_back(ExportPart::Stl(ToothText(part.second), mesh));
            // With two jaws the name gets the jaw added, or both gingivas would have the same one.
            if (part.first == Gingiva)
                parts.push_back(ExportPart::Stl(
                    tr("Gingiva") + (designs.size() > 1 ? '_' + xDocument::GetBoneType(design.jaw) : QString()), mesh));
        }
    ExportParts(m_workflow, parts, form);
}

template <class Panel>
static void RegisterPanel(const char* name) {
    // The name is the key by which a step finds its panel. The cast to a reference throws
    // std::bad_cast if the workflow isn't a segmentation.
    WorkflowPanels::Register(name, [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
        return new Panel(dynamic_cast<SegmentationReconstruction&>(workflow), form, parent);
    });
}

void RegisterSegmentationPanels() {
    RegisterSegmentationTools();
    RegisterPanel<ToothMarksPanel>("ToothMarks");
    // Both border steps use the same class, which tells teeth from gingiva by its m_gingiva.
    RegisterPanel<ToothBordersPanel>("ToothBorders");
    RegisterPanel<ToothBordersPanel>("GingivaBorder");
    RegisterPanel<SegmentedCrownsPanel>("SegmentedCrowns");
    // Only finalizing asks about saving, and the answer decides whether it goes on; other choices
    // pass at once.
    WorkflowPanels::RegisterQuestion(Table.element, [](xReconstruction&, TMainForm& form, int choice) {
        return choice != WorkflowPanels::Finalize || AskToSaveSegmentation(form);
    });
    WorkflowPanels::RegisterEnd(Table.element, [](xReconstruction& workflow, TMainForm& form) {
        ToPlan(workflow, form, {{Crown, QObject::tr("Crown")}, {Gingiva, QObject::tr("Gingiva")}},
               QObject::tr("The segmented crowns are in the plan."));
    });
}
