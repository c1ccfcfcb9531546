/*
 * Holds one line for each tooth and lets the margin tool edit them on the scan. Draw starts the
 * tool or goes on with it; changes from the tool and from the Skip button meet in Take, which
 * stores the line and then tells Drawn or Skipped. The looks borrowed from the scan and from what
 * covers it are held until End or a change of jaw.
 */
#include "VexelView/cad/abutments/GumLines.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/base/BorrowedLook.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"

GumLines::GumLines(const QString& help) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    page::Text(column, "lblDetectHelp", help);
    m_skip = page::Button(column, "btnSkip", tr("Skip"));
    m_skip->setToolTip(tr("Leave this tooth the profile that was found by itself"));
    connect(
        m_skip, &QToolButton::clicked, this,
        [this] {
            // The click arrives queued, so another tool may be on by now.
            auto* const tool = FindStepTool<xMarginLinesWidget>();
            if (!tool) return;
            const int tooth = tool->GetLine().tooth;
            // A line without seeds is what Take understands as skipped.
            Take({.tooth = tooth, .manual = true}, m_skip->text());
        },
        Qt::QueuedConnection);
    column->addWidget(new TActiveToolWidget(this));
}

GumLines::~GumLines() {
    // The tool may outlive this widget, and Keep holds a pointer to it.
    if (auto* const tool = FindStepTool<xMarginLinesWidget>()) tool->Keep = {}, tool->ToothChosen = {};
}

void GumLines::End() {
    m_looks.clear();
}

void GumLines::Take(const xMarginLine& line, const QString& step) {
    // Stored before anyone is told, so that a Draw from within the callback already finds the new
    // line.
    m_lines[line.tooth] = line;
    line.seeds.empty() ? Skipped(line.tooth, step) : Drawn(line, step);
    ShowSkip(line.tooth);
}

void GumLines::ShowSkip(int tooth) {
    m_skip->setEnabled(!m_lines[tooth].seeds.empty());
}

void GumLines::Draw(xMeshLabel* scan, const std::vector<int>& teeth, int tooth,
                    const std::vector<xMeshLabel*>& covering) {
    if (!scan) return;
    auto* tool = FindStepTool<xMarginLinesWidget>();
    // On the same jaw the running tool stays and gets new lines below.
    if (!tool || JawOf(tool->GetLine().tooth) != JawOf(tooth)) {
        m_looks.clear();
        m_looks.push_back(std::make_unique<BorrowedLook>(scan, [](xVisualObject& shown) {
            shown.SetVisibility(true, false);
            shown.SetOpacity(1, false);
        }));
        for (xMeshLabel* const object : covering)
            if (object) m_looks.push_back(std::make_unique<BorrowedLook>(object, HideObject));
        tool = StartStepTool<xMarginLinesWidget>(scan);
    }
    if (!tool) return;
    std::vector<xMarginLine> lines;
    // A line drawn earlier is kept; a tooth that is new here gets an empty one.
    for (const int one : teeth)  // gums have no edges that could be followed
        lines.push_back(m_lines.try_emplace(one, xMarginLine{.tooth = one, .manual = true}).first->second);
    tool->SetLines(std::move(lines));
    tool->SetTooth(tooth);
    tool->ToothChosen = ToothChosen;
    tool->Keep = [this](const xMarginLine& line, const QString& step) { Take(line, step); };
    ShowSkip(tooth);
}
