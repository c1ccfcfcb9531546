/*
 * Asks for one of five guide kinds in a modal dialog and returns its number. Each kind's button
 * leads to Take, which tries the kind on a temporary design made from the plan's sites. If the
 * pins fit, the dialog closes with that choice; if not, the error is shown and the dialog stays
 * open for another.
 */
#include "VexelView/cad/stackedguides/TVadoraPluginGuideTypeSelectionWidget.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

using namespace StackedGuideWorkflow;

// The plan is kept by reference, so it must outlive the dialog. Ask meets this by blocking in exec
// until the dialog closes.
TVadoraPluginGuideTypeSelectionWidget::TVadoraPluginGuideTypeSelectionWidget(const StackedPlan& plan, QWidget* parent)
    : QDialog(parent), m_plan(plan) {
    setObjectName("VadoraPluginGuideTypeSelectionWidget");
    setWindowTitle(tr("Guide Type Selection"));
    auto* const column = new QVBoxLayout(this);
    // The last number of each entry is what KindOf receives, and it runs on through both groups
    // from 0 to 4. Reordering buttons must not renumber them.
    AddGroup(*column, tr("VeruraZEDOZ"),
             {{"btnVeruraZEDOZStandard", tr("Standard"), 0},
              {"btnVeruraZEDOZNaturalFP1", tr("Natural FP1"), 1},
              {"btnVeruraZEDOZLITE", tr("LITE"), 2}});
    AddGroup(*column, tr("RuvodAZOZA"),
             {{"btnRuvodAZOZAStandard", tr("Standard"), 3}, {"btnRuvodAZOZALITE", tr("LITE"), 4}});
    column->addStretch();
    auto* const end = new QHBoxLayout;
    column->addLayout(end);
    end->addStretch();
    connect(page::Button(end, "btnCancel", tr("Cancel")), &QToolButton::clicked, this, &QDialog::reject);
    end->addStretch();
    resize(adjustSz({600, 300}));
}

void TVadoraPluginGuideTypeSelectionWidget::AddGroup(QVBoxLayout& column, const QString& title,
                                                     const std::vector<Kind>& kinds) {
    constexpr int Columns = 3;  // so that both groups line up
    page::Section(&column, "lblGroup", title);
    auto* const row = new QHBoxLayout;
    column.addLayout(row);
    for (const auto& [name, text, choice] : kinds)
        connect(page::Button(row, name, text), &QToolButton::clicked, this, [this, choice = choice] { Take(choice); });
    // With two buttons, index 2 doesn't exist yet and Qt ignores it; the stretch added next then
    // fills the third column.
    for (int i = 0; i < Columns; ++i) row->setStretch(i, 1);
    if (kinds.size() < Columns) row->addStretch(1);
}

void TVadoraPluginGuideTypeSelectionWidget::Take(int choice) {
    StackedGuideDesign design;
    design.sites = m_plan.sites;
    if (const QString unfit = FindUnfitPins(design, KindOf(design, choice).first); !unfit.isEmpty()) {
        xError::ShowError(unfit, tr("Error"));
        return;
    }
    m_choice = choice;
    accept();
}

std::optional<int> TVadoraPluginGuideTypeSelectionWidget::Ask(const StackedPlan& plan, QWidget* parent) {
    TVadoraPluginGuideTypeSelectionWidget dialog(plan, parent);
    // Held in a variable so that the parent stays dimmed until exec has returned.
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    // The dialog's result decides, not m_choice: its initial 0 is also a real kind.
    return dialog.exec() == Accepted ? std::optional(dialog.m_choice) : std::nullopt;
}
