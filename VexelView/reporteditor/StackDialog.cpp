/*
 * Shows the sections of a stack as a grid of checkable pictures. Each toggle is written straight
 * into the item's Selected, so closing the dialog in whatever way keeps the choice and there is
 * nothing to undo. The items are held by plain pointers and must outlive the dialog.
 */
#include "VexelView/reporteditor/StackDialog.h"

#include <QBoxLayout>
#include <QPushButton>
#include <QScrollArea>
#include <QToolButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/reporteditor/DialogForm.h"
#include "VexelView/reporteditor/pages/TImageList.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

StackDialog::StackDialog(const std::vector<TListItem*>& stack, QWidget* parent) : QDialog(parent) {
    QVBoxLayout* const column = dialogform::Column(*this, "reportStack", tr("Stack selection"), {1200, 720});
    page::Text(column, "label_2", tr("Please select the images you want to include in the report"));
    auto* const row = new QHBoxLayout;
    column->addLayout(row);

    auto* const area = new QScrollArea;
    area->setWidgetResizable(true);
    auto* const page = Named(new QWidget, "previewWidget");
    auto* const grid = new QGridLayout(page);
    grid->setSpacing(8);
    std::vector<QToolButton*> cells;
    for (std::size_t i = 0; i < stack.size(); ++i) {
        TListItem* const item = stack[i];
        auto* const cell = Named(new QToolButton, "stackImage");
        cell->setCheckable(true);
        // Set before the signal is connected, so filling the grid writes nothing back.
        cell->setChecked(item->Selected);
        cell->setIcon(QPixmap::fromImage(item->Picture));
        cell->setIconSize(adjustSz({190, 170}));
        cell->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        // Whole millimetres: 12.4 is shown as 12 mm. A section without a distance is shown as 0
        // mm.
        cell->setText(QString::number(item->DistanceFromStart.value_or(0), 'f', 0) + " mm");
        cell->setStyleSheet("QToolButton:checked { background: rgb(41, 110, 179); }");
        connect(cell, &QToolButton::toggled, this, [item](bool on) { item->Selected = on; });
        // Five to a row: index 7 lands in row 1, column 2.
        grid->addWidget(cell, int(i) / 5, int(i) % 5);
        cells.push_back(cell);
    }
    // The empty row below the last one takes the spare height, which keeps a few pictures together
    // at the top.
    grid->setRowStretch(grid->rowCount(), 1);
    area->setWidget(page);
    column->addWidget(area, 1);
    for (const bool all : {true, false}) {
        QPushButton* const button = dialogform::Button(row, all ? "selectAllBtn" : "deselectAllBtn",
                                                       all ? tr("Select all") : tr("Deselect all"));
        // `cells` is copied, because the local vector ends with the constructor. setChecked()
        // emits toggled() only for cells that change, and those update their items through the
        // connection above.
        connect(button, &QPushButton::clicked, this, [cells, all] {
            for (QToolButton* const cell : cells) cell->setChecked(all);
        });
    }
    row->addStretch();
    auto* const answers = new QHBoxLayout;
    column->addLayout(answers);
    answers->addStretch();
    connect(dialogform::Button(answers, "okButton", tr("Close")), &QPushButton::clicked, this, &QDialog::accept);
    answers->addStretch();
}
