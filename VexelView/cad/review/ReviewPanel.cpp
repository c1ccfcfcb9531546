/*
 * Keeps a list of findings on finished bodies up to date. Changes of objects restart `m_later`;
 * when they pause, `Look` takes fresh copies and hands them to `m_preview`, whose result goes to
 * `Show`, which rebuilds the rows. Each finding's row carries its tooth, which `Choose` sends on
 * as `Chosen`. Margin lines and action buttons are extras that the owner adds after construction.
 */
#include "VexelView/cad/review/ReviewPanel.h"

#include <QLabel>
#include <QListWidget>
#include <QMenu>
#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelView/cad/review/MayExport.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

namespace {

// Each change starts the wait anew, so a run of edits less than 400 ms apart leads to one look
// after the last of them.
constexpr int Rest = 400;  // ms
const QColor Wrong(255, 120, 90);

}  // namespace

ReviewPanel::ReviewPanel(std::function<std::vector<FinishedBody>()> take, std::vector<Finding> known, QWidget* parent)
    : QWidget(parent), m_take(std::move(take)), m_known(std::move(known)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(adjustHeight(4));
    m_state = page::Section(column, "lblReview", tr("Review"));
    column->addWidget(m_rows = Named(new QListWidget, "lstReview"));
    m_rows->setWordWrap(true);
    m_rows->setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);  // rows are as high as their lines need beside it
    m_rows->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    m_rows->setFixedHeight(adjustHeight(132));
    connect(m_rows, &QListWidget::itemClicked, this, [this](const QListWidgetItem* row) { Choose(*row); });
    m_later.setSingleShot(true);
    m_later.setInterval(Rest);
    connect(&m_later, &QTimer::timeout, this, &ReviewPanel::Look);
    xDocument::GetInputMode()->xMeshLabelEventSource::Register(this);
    // The first look doesn't wait for a change.
    Look();
}

ReviewPanel::~ReviewPanel() {
    // The input mode may be gone before the panel.
    if (const auto& input = xDocument::GetInputMode()) input->xMeshLabelEventSource::Unregister(this);
}

void ReviewPanel::SetMargins(xReconstruction& workflow, std::vector<xMarginLine> lines) {
    m_margins = std::make_unique<MarginAnnotations>(workflow, std::move(lines));
}

// Has to come before `AddToothActions`, which goes through `m_actions`.
void ReviewPanel::SetActions(xReconstruction& workflow, std::function<std::vector<ReviewAction>()> actions) {
    layout()->addWidget(m_actions = new ReviewActions(workflow, std::move(actions), this));
    m_rows->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_rows, &QListWidget::customContextMenuRequested, this, [this](const QPoint& at) {
        const QListWidgetItem* const row = m_rows->itemAt(at);
        if (!row) return;
        // The tooth is chosen before the actions are asked for, so that the menu can be about the
        // tooth of this row.
        Choose(*row);
        QMenu menu;
        AddToothActions(menu);
        menu.exec(m_rows->viewport()->mapToGlobal(at));
    });
}

void ReviewPanel::Choose(const QListWidgetItem& row) {
    // Zero stands for the whole work and chooses nothing. The row that says nothing is wrong
    // carries no tooth, which reads as zero too.
    if (const int tooth = row.data(Qt::UserRole).toInt()) emit Chosen(tooth);
}

void ReviewPanel::Look() {
    m_state->setText(tr("Review") + "...");
    // Both captures are filled here, before the job starts, so it works on its own values and
    // needs nothing of the panel.
    m_preview.Ask(
        [bodies = m_take(), known = m_known](Job& job) {
            std::vector<Finding> found = known;
            for (Finding& one : FindFaults(bodies, job)) found.push_back(std::move(one));
            return found;
        },
        [this](std::vector<Finding> found) { Show(std::move(found)); });
}

void ReviewPanel::Show(std::vector<Finding> found) {
    // Wrong ones first, then by tooth. A wrong 24, a measured 11 and a wrong 12 come out as 12,
    // 24, 11.
    std::ranges::stable_sort(found, [](const Finding& a, const Finding& b) {
        return std::pair(!a.wrong, a.tooth) < std::pair(!b.wrong, b.tooth);
    });
    m_state->setText(tr("Review"));
    m_rows->clear();
    // The list's own measure forgets what the look leaves free beside the text.
    const QRect line(0, 0, std::max(m_rows->viewport()->width() - adjustWidth(28), adjustWidth(160)), 1000);
    for (const Finding& one : found) {
        auto* const row = new QListWidgetItem(DescribeFinding(one), m_rows);
        row->setData(Qt::UserRole, one.tooth);
        const QRect lines = m_rows->fontMetrics().boundingRect(line, Qt::TextWordWrap, row->text());
        // The height follows from the wrapped text, so a finding of three lines gets a row for
        // three lines and the margin around them.
        row->setSizeHint({line.width(), lines.height() + adjustHeight(20)});
        if (one.wrong) row->setForeground(Wrong);
    }
    if (found.empty()) m_rows->addItem(tr("Nothing is wrong."));
}
