#include "VexelView/cad/waxups/EmergenceMarginsPanel.h"

#include <QLabel>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/waxups/EmergenceMargins.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

EmergenceMarginsPanel::EmergenceMarginsPanel(CrownReconstruction& workflow, QWidget* parent)
    : CrownPanel(workflow, parent) {
    page::Text(m_items, "lblEmergenceHelp",
               tr("Click points on the crown around the tooth. What is below becomes part of the abutment."))
        ->setWordWrap(true);
    m_items->addWidget(new TActiveToolWidget(this));
    m_items->addStretch();
    OnToothChosen();
    ShowTeeth();
}

EmergenceMarginsPanel::~EmergenceMarginsPanel() {
    if (auto* const tool = FindStepTool<xMarginLinesWidget>()) tool->Keep = {};
}

bool EmergenceMarginsPanel::IsDone(const CrownDesign& design, int tooth) const {
    return design.Mesh(EmergenceMargins::Above, tooth) || !EmergenceMargins::IsFor(m_workflow, tooth);
}

void EmergenceMarginsPanel::OnToothChosen() {
    const xMeshLabel* const crown = Find(CrownWorkflow::Merged);
    auto* const tool =
        crown && EmergenceMargins::IsFor(m_workflow, Tooth()) ? StartStepTool<xMarginLinesWidget>(crown) : nullptr;
    if (!tool) return;
    xMarginLine& line = m_lines.try_emplace(Tooth(), xMarginLine{.tooth = Tooth(), .manual = true}).first->second;
    if (const xMeshLabel* const above = Find(EmergenceMargins::Above); above && !line.IsDefined())
        line.points = crowns::BorderOf(PatientMesh(*above).get());
    tool->SetLines({line});
    tool->SetTooth(Tooth());
    tool->Keep = [this](const xMarginLine& changed, const QString& step) { Take(changed, step); };
}

/// The first points don't run around the tooth yet.
void EmergenceMarginsPanel::Take(const xMarginLine& line, const QString& step) {
    constexpr std::size_t Around = 4;
    m_lines[line.tooth] = line;
    if (line.seeds.empty() || (line.IsDefined() && line.seeds.size() >= Around))
        Change(step, {EmergenceMargins::Trace(line)});
    ShowTeeth();
}
