/*
 * Lets the user redraw the borders of the found crowns, or of the gingiva when the workflow stands
 * at GingivaBorder. Follow() hands the labels of the design to the curve tool, and strokes and
 * resets come back through Keep and Reset as changes of the workflow.
 */
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationCurveEditWidget.h"
#include "VexelView/cad/segmentation/SegmentationPanel.h"
#include "VexelView/cad/workflows/StepTool.h"

using namespace SegmentationWorkflow;

ToothBordersPanel::ToothBordersPanel(SegmentationReconstruction& workflow, TMainForm&, QWidget* parent)
    : SegmentationPanel(workflow, TSelectCrownSegmentationTeethWidget::SelectCrown, parent),
      m_gingiva(workflow.GetWizardStep() == GingivaBorder) {
    m_items->addWidget(new TActiveToolWidget(this));
    m_items->addStretch(1);
    ShowJaw(Jaw());
}

ToothBordersPanel::~ToothBordersPanel() {
    // The callbacks hold this panel, so a tool that outlives it must lose them.
    if (Tool()) Tool()->Keep = {}, Tool()->Reset = {};
}

xCrownSegmentationCurveEditWidget* ToothBordersPanel::Tool() const {
    return FindStepTool<xCrownSegmentationCurveEditWidget>();
}

void ToothBordersPanel::Follow() {
    const SegmentationDesign design = Design();
    m_chart->SetTeeth({}, design.Found(), Tooth());
    const xMeshLabel* const scan = Scan();
    if (!scan) return;
    // A tool already working on this scan is kept; another scan needs a new one.
    if (!Tool() || Tool()->GetScanId() != scan->GetId()) StartStepTool<xCrownSegmentationCurveEditWidget>(scan);
    if (!Tool()) return;
    if (m_gingiva) Tool()->SetGingivalMargin();
    // The second argument is true once borders of this kind were edited: `united` for the gingiva,
    // `modified` for crowns.
    Tool()->SetLabels(m_gingiva ? design.United() : design.Labels(),
                      !(m_gingiva ? design.united : design.modified).empty());
    Tool()->Keep = [this](int tooth, const auto& stroke) {
        Change(tr("Curve Modified"), RedrawBorder(Jaw(), tooth, stroke, Tool()->ProtectsTeeth()));
    };
    Tool()->Reset = [this] { Change(tr("Reset Modifications"), ResetBorders(Jaw(), m_gingiva)); };
}
