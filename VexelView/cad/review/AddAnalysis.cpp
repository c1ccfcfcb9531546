/*
 * Puts a checkable button and a tool's controls into a panel and keeps the button in step with the
 * input mode: a click sets or clears the tool, and the mode's callback checks the button when that
 * tool becomes the active one and unchecks it otherwise.
 */
#include "VexelView/cad/review/AddAnalysis.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/tools/review/xSectionAnalysisWidget.h"
#include "VexelView/pages/PageForm.h"

void AddAnalysis(QBoxLayout& column, QWidget& panel, std::function<std::unique_ptr<xObject>()> parameters) {
    constexpr TTool tool = xSectionAnalysisWidget::Kind;
    QToolButton* const analyze = page::Button(&column, "btnAnalyze", QObject::tr("Analyze"), true);
    auto* const controls = new TActiveToolWidget(&panel);
    controls->SetEnabledFor({tool});
    column.addWidget(controls);
    xDocument::GetInputMode()->RegisterLambda(
        analyze,
        [analyze](TTool now, TTool, TToolLayer, xInputMode::TToolEndChange) { analyze->setChecked(now == tool); });
    // The callback holds the bare button pointer, so it must go with the button; the input mode
    // may be gone before it.
    QObject::connect(analyze, &QObject::destroyed, [analyze] {
        if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(analyze);
    });
    QObject::connect(
        analyze, &QToolButton::clicked, &panel,
        [parameters = std::move(parameters)](bool on) {
            // `parameters` is asked at each switching on, not when the button is made.
            xDocument::GetInputMode()->SetTool(on ? tool : TTool::None, on ? parameters() : nullptr);
        },
        Qt::QueuedConnection);
}
