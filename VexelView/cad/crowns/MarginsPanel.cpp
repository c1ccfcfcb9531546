/*
 * Connects the tool for tracing margin lines with the design of the workflow. Whenever a tooth is
 * chosen, the tool is started if needed, gets the known lines of the teeth and is given callbacks
 * into this panel. A traced line comes back through Keep and becomes a change of the workflow, so
 * the design holds the lines and the tool only works on them.
 */
#include "VexelView/cad/crowns/MarginsPanel.h"

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

MarginsPanel::MarginsPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    page::Text(m_items, "lblMarginHelp", tr("Trace the margin by points on the active tooth"))->setWordWrap(true);
    m_items->addWidget(new TActiveToolWidget(this));
    m_items->addStretch();
    LetChooseTeeth();
    OnToothChosen();
    ShowTeeth();
}

MarginsPanel::~MarginsPanel() {
    // The callbacks capture this panel, and the tool can outlive it. Left in place, they would
    // reach into a destroyed object.
    if (Tool()) Tool()->Keep = {}, Tool()->ToothChosen = {}, Tool()->FindOthers = {}, Tool()->CrownOf = {};
}

xMarginLinesWidget* MarginsPanel::Tool() const {
    return FindStepTool<xMarginLinesWidget>();
}

bool MarginsPanel::IsDone(const CrownDesign& design, int tooth) const {
    const auto line = design.margins.find(tooth);
    // An entry alone isn't enough, as its line may still be undefined.
    return line != design.margins.end() && line->second.IsDefined();
}

void MarginsPanel::OnToothChosen() {
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    // The tooth of its current line tells which jaw the tool was started for. Another tooth of
    // that jaw keeps the tool; one of the other jaw starts it anew with that scan.
    if (!scan) return;
    // It read the scan of its jaw when it started, which took a while.
    if (!Tool() || JawOf(Tool()->GetLine().tooth) != Jaw()) StartStepTool<xMarginLinesWidget>(scan);
    if (!Tool()) return;
    const CrownDesign design = Design();
    std::vector<xMarginLine> lines;
    for (const int tooth : Teeth(design)) {
        const auto known = design.margins.find(tooth);
        // Teeth without a line are passed too, with nothing but their number, so that the tool has
        // one for every tooth in the list.
        lines.push_back(known == design.margins.end() ? xMarginLine{.tooth = tooth} : known->second);
    }
    Tool()->ShowsStumps = true;
    Tool()->CrownOf = [this](int tooth) { return m_workflow.Find({CrownWorkflow::Crown, tooth}); };
    Tool()->SetLines(std::move(lines));
    Tool()->SetTooth(Tooth());
    Tool()->ToothChosen = [this](int tooth) { Choose(tooth); };
    // Searched only when the tool asks, so it sees the other workflows as they are then. Undefined
    // lines are left out.
    Tool()->FindOthers = [this] {
        std::vector<xMarginLine> found;
        for (const auto& one : xDocument::GetInstance()->GetReconstructions()) {
            const auto* const other = dynamic_cast<const CrownReconstruction*>(one.get());
            if (!other || other == &m_workflow) continue;
            for (const CrownDesign& design : other->Take())
                for (const auto& [tooth, line] : design.margins)
                    if (line.IsDefined()) found.push_back(line);
        }
        return found;
    };
    Tool()->Keep = [this](const xMarginLine& line, const QString& step) {
        Change(step, {CrownWorkflow::SetMargin(line)});
    };
}
