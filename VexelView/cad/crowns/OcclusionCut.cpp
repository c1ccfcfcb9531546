#include "VexelView/cad/crowns/OcclusionCut.h"

#include <QDialog>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/crowns/CutSteps.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace CrownWorkflow;

namespace {

std::optional<CutParams> AskForCut(QWidget* parent) {
    xOcclusionCutParams params;
    QDialog dialog(parent);
    dialog.setObjectName("OcclusionCut");
    dialog.setWindowTitle(QObject::tr("Occlusion Cut"));
    auto* const column = new QVBoxLayout(&dialog);
    page::Section(column, "lblOcclusionCut", dialog.windowTitle());
    auto* const controls = new TActiveToolWidget(&params, &dialog);
    controls->setMinimumWidth(adjustWidth(300));
    column->addWidget(controls);
    column->addLayout(AnswerButtons(dialog, QObject::tr("Cut")));
    if (dialog.exec() != QDialog::Accepted) return {};
    return CutParams{params.Offset.Value, params.Roundness.Value};
}

}  // namespace

void CutOcclusion(CrownReconstruction& workflow, TWorkflowPage& page, int modelation) {
    const auto params = AskForCut(page.window());
    if (!params) return;
    const auto cut = [&workflow, params = *params] {
        const QString what = QObject::tr("Occlusion Cut");
        const auto report = std::make_shared<CutReport>();
        std::vector<Act<CrownDesign>> acts;
        for (const CrownDesign& design : workflow.Take()) {
            if (design.Mesh(Antagonist))
                acts.push_back(CutIntersections(design.jaw, TCutIntersections::Occlusal, params, report));
            acts.push_back(CutIntersections(design.jaw, TCutIntersections::Approximal, params, report));
        }
        if (Succeeded(workflow.Change(what, acts), what) && !report->refused.isEmpty())
            xError::ShowError(report->refused.join('\n'), what);
    };
    page.GoBackTo(modelation, cut, {});
}
