/*
 * Lists the teeth of the design that are not registered as implants, lets the user trace a margin
 * line on them, and lets a tick decide which become dies. The design in the workflow holds the
 * state; ShowTeeth copies it back into the list and the view tool after a change. Choosing a row
 * dispatches Trace, which starts the tool for that jaw if needed and hooks its callbacks. Through
 * them a choice, a new line or a die toggled in the view takes the same way into the design as one
 * from the list.
 */
#include "VexelView/cad/models/StumpSlotsPanel.h"

#include <QLabel>
#include <QListWidget>
#include <QSignalBlocker>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/library/teeth/ToothText.h"
#include "VexelCAD/tools/models/xStumpSlotsWidget.h"
#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/ListStates.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/Succeeded.h"

/// Outside of the row of teeth, where nobody clicks to trace a margin.
static ml::vec3d BesideStump(const ModelBuilderDesign& design, int tooth) {
    constexpr double Away = 3;
    // The call of at() throws for a tooth without a margin entry, so the tooth has to have one.
    const auto& line = design.margins.at(tooth).points;
    const ml::vec3d middle(abutments::Middle(line));
    ml::vec3d out = middle - ml::vec3d(design.Mesh(Roles::Model)->GetCenter());
    // Only the sideways direction counts, so the place keeps the height of the middle.
    out.z = 0;
    double radius = 0;
    for (const ml::vec3f& p : line) radius = std::max(radius, distance(ml::vec3d(p), middle));
    // A margin whose farthest point is 4 from its middle gets a place 7 away from it: 4 + 3.
    return middle + normalized(out) * (radius + Away);
}

StumpSlotsPanel::StumpSlotsPanel(Reconstruction<ModelBuilderDesign>& workflow, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), lstStumps(Named(new QListWidget, "lstStumps")) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    page::Text(column, "lblStumpHelp",
               tr("Trace the margin of each stump that is to come out of the model. Those without a tick stay in it."))
        ->setWordWrap(true);
    page::Text(column, "lblSelectStump", tr("Select Stump: Left Mouse Button On Tooth Number"))->setWordWrap(true);
    column->addWidget(lstStumps);
    // A row carries only its tooth number here, the key by which the other methods find it;
    // ShowTeeth adds text and tick.
    for (const ModelBuilderDesign& design : workflow.Take())
        for (const auto& [tooth, type] : design.teeth)
            if (!design.implants.Registered(tooth)) (new QListWidgetItem(lstStumps))->setData(Qt::UserRole, tooth);
    // Ten teeth give a list six rows high that scrolls, one tooth gives a single row.
    lstStumps->setMaximumHeight(lstStumps->sizeHintForRow(0) * std::clamp(lstStumps->count(), 1, 6) + 8);
    column->addWidget(new TActiveToolWidget(this));
    column->addStretch();
    ShowTeeth();
    connect(lstStumps, &QListWidget::currentRowChanged, this, [this] { dispatch([this] { Trace(); }); });
    // Tooth and tick are read now and passed by value, so the dispatched call does not depend on
    // the row.
    connect(lstStumps, &QListWidget::itemChanged, this, [this](const QListWidgetItem* row) {
        const int tooth = row->data(Qt::UserRole).toInt();
        const bool on = row->checkState() == Qt::Checked;
        dispatch([this, tooth, on] { SetSlot(tooth, on); });
    });
    // It comes after the connections, so that the change from no row to the first one sets off the
    // first Trace.
    lstStumps->setCurrentRow(0);
}

StumpSlotsPanel::~StumpSlotsPanel() {
    // The callbacks hold a pointer to this panel, so a tool that outlives it must not keep them.
    if (Tool()) Tool()->Keep = {}, Tool()->ToothChosen = {}, Tool()->FindOthers = {}, Tool()->Chosen = {};
}

int StumpSlotsPanel::Tooth() const {
    const QListWidgetItem* const row = lstStumps->currentItem();
    // Zero stands for no chosen row; Trace stops on it.
    return row ? row->data(Qt::UserRole).toInt() : 0;
}

int StumpSlotsPanel::Jaw() const {
    return JawOf(Tooth());
}

xStumpSlotsWidget* StumpSlotsPanel::Tool() const {
    return FindStepTool<xStumpSlotsWidget>();
}

// A tooth clicked in the view only moves the current row; the change of row then dispatches Trace.
// A tooth that is already current changes nothing.
void StumpSlotsPanel::Choose(int tooth) {
    for (int i = 0; i < lstStumps->count(); ++i)
        if (lstStumps->item(i)->data(Qt::UserRole).toInt() == tooth) lstStumps->setCurrentRow(i);
}

void StumpSlotsPanel::Trace() {
    const xMeshLabel* const scan = Tooth() ? m_workflow.Find({Roles::Model, 0}, Jaw()) : nullptr;
    if (!scan) return;
    // It reads the scan of its jaw when it starts, which takes a while.
    if (!Tool() || JawOf(Tool()->GetLine().tooth) != Jaw()) {
        ShowOneJaw(m_workflow, Jaw());
        LookAtJaw(Jaw());
        StartStepTool<xStumpSlotsWidget>(scan);
    }
    // Looked up again, because the start above may not have produced a tool.
    if (!Tool()) return;
    const ModelBuilderDesign design = m_workflow.TakeJaw(Jaw());
    std::vector<xMarginLine> lines;
    // A stump without a margin still gets an entry, which holds just its number.
    for (const auto& [tooth, type] : design.teeth) {
        if (design.implants.Registered(tooth)) continue;
        const auto known = design.margins.find(tooth);
        lines.push_back(known == design.margins.end() ? xMarginLine{.tooth = tooth} : known->second);
    }
    Tool()->SetLines(std::move(lines));
    Tool()->SetTooth(Tooth());
    Tool()->ToothChosen = [this](int tooth) { Choose(tooth); };
    Tool()->Chosen = [this](int tooth, bool getsDie) { dispatch([=, this] { SetSlot(tooth, getsDie); }); };
    ShowTeeth();
    // The new line is stored as a step named by the tool, then the list is shown again, as the row
    // may now count as traced.
    Tool()->Keep = [this](const xMarginLine& line, const QString& step) {
        Succeeded(m_workflow.Change(step, {ModelBuilderWorkflow::SetMargin(line)}), step);
        ShowTeeth();
    };
}

void StumpSlotsPanel::ShowTeeth() {
    // Setting text and tick emits itemChanged, which would dispatch SetSlot, which calls ShowTeeth
    // again without end.
    const QSignalBlocker quiet(lstStumps);
    std::vector<bool> traced;
    for (int i = 0; i < lstStumps->count(); ++i) {
        QListWidgetItem& row = *lstStumps->item(i);
        const int tooth = row.data(Qt::UserRole).toInt();
        // Rows can belong to different jaws, so the design is taken by the jaw of the row.
        const ModelBuilderDesign design = m_workflow.TakeJaw(JawOf(tooth));
        const auto line = design.margins.find(tooth);
        const bool known = line != design.margins.end() && line->second.IsDefined();
        traced.push_back(known);
        row.setText(known ? tr("Tooth %1").arg(ToothText(tooth))
                          : tr("Tooth %1: no margin line").arg(ToothText(tooth)));
        // A tick needs a defined margin too. If the user ticks an untraced tooth, SetSlot stores
        // the wish, but the tick is taken off again here until a line exists.
        row.setCheckState(known && design.GetsDie(tooth) ? Qt::Checked : Qt::Unchecked);
    }
    ShowListStates(*lstStumps, [&](int row) { return traced[row]; });
    if (!Tool()) return;
    std::vector<xStumpSlotsWidget::Stump> stumps;
    // The tool works on one jaw, so it gets the stumps of the chosen one only.
    const ModelBuilderDesign design = m_workflow.TakeJaw(Jaw());
    for (const int tooth : design.Stumps())
        stumps.push_back({tooth, BesideStump(design, tooth), design.GetsDie(tooth)});
    Tool()->SetStumps(std::move(stumps));
}

// The design lists the exceptions: a stump gets its slot unless it is in withoutDie. Erasing first
// keeps a tooth from being listed twice when it is switched off twice, and the check of teeth
// keeps it out of a design that does not have it.
void StumpSlotsPanel::SetSlot(int tooth, bool on) {
    const Act<ModelBuilderDesign> set = [=](ModelBuilderDesign& design, Job&) -> Status {
        std::erase(design.withoutDie, tooth);
        if (!on && design.teeth.count(tooth)) design.withoutDie.push_back(tooth);
        return {};
    };
    (void)m_workflow.Change(tr("Stump Slots"), {set});  // can't fail
    ShowTeeth();
}
