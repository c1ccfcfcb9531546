#include "VexelView/reporteditor/StackDialog.h"

#include <QBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QScrollArea>
#include <QToolButton>

#include "VexelView/reporteditor/pages/TImageList.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"

StackDialog::StackDialog(const std::vector<TListItem*>& stack, QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::FramelessWindowHint) {
    setObjectName("reportStack");
    setFileStylesheet("settings_stylesheet.txt", this);
    setFixedSize(adjustSz({1200, 720}));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(16, 14, 16, 14);
    auto* const title = new QLabel(tr("Stack selection"));
    title->setProperty("dialogTitleLabel", true);
    column->addWidget(title);
    auto* const hint = new QLabel(tr("Please select the images you want to include in the report"));
    hint->setProperty("hintText", true);
    column->addWidget(hint);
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
        cell->setChecked(item->Selected);
        cell->setIcon(QPixmap::fromImage(item->Picture));
        cell->setIconSize(adjustSz({190, 170}));
        cell->setToolButtonStyle(Qt::ToolButtonTextUnderIcon);
        cell->setText(QString::number(item->DistanceFromStart.value_or(0), 'f', 0) + " mm");
        cell->setStyleSheet("QToolButton:checked { background: rgb(41, 110, 179); }");
        connect(cell, &QToolButton::toggled, this, [item](bool on) { item->Selected = on; });
        grid->addWidget(cell, int(i) / 5, int(i) % 5);
        cells.push_back(cell);
    }
    grid->setRowStretch(grid->rowCount(), 1);
    area->setWidget(page);
    column->addWidget(area, 1);
    for (const bool all : {true, false}) {
        auto* const button = Named(new QPushButton(all ? tr("Select all") : tr("Deselect all")),
                                   all ? "selectAllBtn" : "deselectAllBtn");
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, [cells, all] {
            for (QToolButton* const cell : cells) cell->setChecked(all);
        });
        row->addWidget(button);
    }
    row->addStretch();
    auto* const close = Named(new QPushButton(tr("Close")), "okButton");
    close->setProperty("okCancelButton", true);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    column->addWidget(close, 0, Qt::AlignHCenter);
}
