/*
 * Lets the user click a line around a crown and hands it to the workflow as a traced margin.
 * Choosing a tooth starts the margin line tool on its merged crown, with the line remembered for
 * that tooth. The tool's changes come back through Take(), which remembers each of them but makes
 * a workflow step only once the clicks run around the tooth or none are left.
 */
#include "VexelView/cad/waxups/EmergenceMarginsPanel.h"

#include <QLabel>
#include <QVBoxLayout>
#include <numbers>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/bottoms/BorderOf.h"
#include "VexelCAD/library/ml/frame.h"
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
    // Keep captures this panel, so it must not stay in a tool that lives on after it.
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
    // A line already clicked for this tooth is kept as it is; only a tooth seen for the first time
    // gets an empty one.
    xMarginLine& line = m_lines.try_emplace(Tooth(), xMarginLine{.tooth = Tooth(), .manual = true}).first->second;
    // Without a line of its own, the tooth shows the border of the part that was already made.
    // Only the points are filled in, the seeds stay as they are.
    if (const xMeshLabel* const above = Find(EmergenceMargins::Above); above && !line.IsDefined())
        line.points = crowns::BorderOf(PatientMesh(*above).get());
    tool->SetLines({line});
    tool->SetTooth(Tooth());
    tool->Keep = [this](const xMarginLine& changed, const QString& step) { Take(changed, step); };
}

/// Whether there are clicks on all sides of it.
static bool RunsAround(const xMarginLine& line, xPolyData* crown, const ml::vec3f& direction) {
    constexpr double Widest = 2.2;  // rad from one click to the next
    const ml::frame frame = ml::frame::upright(ml::vec3d(crown->GetPointsCenter()), ml::vec3d(direction));
    std::vector<double> angles;
    for (const ml::vec3f& seed : line.seeds) {
        const ml::vec3d place = frame.In(seed);
        angles.push_back(std::atan2(place.y, place.x));
    }
    std::ranges::sort(angles);
    // The first angle again, one full turn later, so that the gap from the last click back to the
    // first is checked too. Clicks at -2, 0 and 2 rad leave gaps of 2, 2 and 2.28, which is too
    // wide; one more at 3 closes it. front() needs at least one click, which Take() makes sure of.
    angles.push_back(angles.front() + 2 * std::numbers::pi);
    return std::ranges::adjacent_find(angles, [](double a, double b) { return b - a > Widest; }) == angles.end();
}

/// The first points don't run around the tooth yet.
void EmergenceMarginsPanel::Take(const xMarginLine& line, const QString& step) {
    const CrownDesign design = Design();
    xPolyData* const crown = design.Mesh(CrownWorkflow::Merged, line.tooth);
    m_lines[line.tooth] = line;
    // An empty line is passed on as well, so that taking away the last click also reaches the
    // workflow.
    if (line.seeds.empty() || (line.IsDefined() && crown && RunsAround(line, crown, design.DirectionOf(line.tooth))))
        Change(step, {EmergenceMargins::Trace(line)});
    ShowTeeth();
}
