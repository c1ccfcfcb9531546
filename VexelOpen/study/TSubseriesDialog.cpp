/*
 * Shows a table with one row for each group of slices and, beside it, the picture of the selected
 * group's representative slice. UpdateSeries fills the rows and the list of paths in the same
 * order, so a row number serves as index for both and is what SelectedSerie returns. A new
 * selection stores its row and redraws the picture. ShowModal runs until a button or a double
 * click ends it; UpdateSeries must come first, or there is no row to select.
 */
#include "VexelOpen/study/TSubseriesDialog.h"

#include <QCoreApplication>
#include <QHeaderView>
#include <QImage>
#include <QLabel>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>

#include "VexelOpen/study/TSliceManager.h"
#include "VexelOpen/study/dcmOpen.h"

namespace {

// Looks texts up under the context "Dialog"; tr() would search under the name of the class and
// miss translations filed here.
QString Text(const char* text) {
    return QCoreApplication::translate("Dialog", text);
}

constexpr char tableStyle[] =
    "QTableWidget { background-color: rgba(90, 90, 90, 90%); selection-background-color: rgba(150, 150, 150, 100%); "
    "selection-color: #FFFFFF; color: #FFFFFF;border: 1px outset #797979;}QHeaderView::section { color: #FFFFFF; "
    "background-color: #000000; }QHeaderView { color: #FFFFFF; background-color: #000000; }";

}  // namespace

TSubseriesDialog::TSubseriesDialog(QWidget* parent, Qt::WindowFlags flags) : QDialog(parent, flags) {
    setObjectName("Dialog");
    setWindowTitle(Text("Subseries selection"));
    resize(967, 426);

    auto* panel = new QWidget(this);
    panel->setObjectName("widget");
    panel->setStyleSheet("background-color: black");
    m_table = new QTableWidget(0, 3, panel);
    m_table->setObjectName("lw");
    m_table->setStyleSheet(tableStyle);
    m_table->setHorizontalHeaderLabels({Text("Slices"), Text("Thickness"), Text("Comment")});
    m_table->setSelectionBehavior(QAbstractItemView::SelectRows);
    m_table->setSelectionMode(QAbstractItemView::SingleSelection);
    m_table->horizontalHeader()->setStretchLastSection(true);
    // The style sheet alone leaves the titles black on black.
    for (int column = 0; column < 3; ++column) m_table->horizontalHeaderItem(column)->setForeground(Qt::white);
    m_table->verticalHeader()->hide();
    m_image = new QLabel(panel);
    m_image->setObjectName("img");
    m_image->setMinimumSize(300, 300);
    m_image->setAlignment(Qt::AlignCenter);
    auto* row = new QHBoxLayout(panel);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(0);
    // The stretch is 80 to 20, but a fifth of the opening width of 967 is less than 200, so the
    // picture's minimum of 300 wins at first.
    row->addWidget(m_table, 80);
    row->addWidget(m_image, 20);

    auto* buttons = new QHBoxLayout;
    buttons->addStretch();
    const auto addButton = [&](const char* name, const char* text, void (TSubseriesDialog::*slot)()) {
        auto* button = new QPushButton(Text(text), this);
        button->setObjectName(name);
        connect(button, &QPushButton::clicked, this, slot);
        buttons->addWidget(button);
    };
    addButton("b1", "OK", &TSubseriesDialog::okClicked);
    addButton("b2", "Cancel", &TSubseriesDialog::cancelClicked);
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(panel);
    layout->addLayout(buttons);

    connect(m_table, &QTableWidget::itemSelectionChanged, this, &TSubseriesDialog::selectionChanged);
    connect(m_table, &QTableWidget::itemDoubleClicked, this, &TSubseriesDialog::itemDoubleClickedSlot);
}

void TSubseriesDialog::UpdateSeries(const std::vector<TSliceManager>& managers) {
    m_representatives.clear();
    for (const TSliceManager& manager : managers) m_representatives << manager.representative;
    m_table->setRowCount(static_cast<int>(managers.size()));
    for (int row = 0; row < m_table->rowCount(); ++row) {
        const TSliceManager& manager = managers[static_cast<std::size_t>(row)];
        const QString cells[] = {QString::number(manager.GetSliceCount()), manager.thickness, manager.comment};
        for (int column = 0; column < 3; ++column) {
            auto* item = new QTableWidgetItem(cells[column]);
            // Otherwise a double click would open an editor in the cell, while here it accepts the
            // row.
            item->setFlags(item->flags() & ~Qt::ItemIsEditable);
            m_table->setItem(row, column, item);
        }
    }
    // Draws the picture for the row stored so far, which is 0 in a new dialog, even before
    // anything is selected.
    updateImage();
}

void TSubseriesDialog::selectFirstRow() {
    m_table->selectRow(0);
    // Selecting a row that is selected already sends no signal, so the picture is drawn here in
    // any case.
    updateImage();
}

// Cancel doesn't reset the stored row, so SelectedSerie means a choice only if this returns
// Accepted.
int TSubseriesDialog::ShowModal() {
    return exec();
}

void TSubseriesDialog::selectionChanged() {
    m_selected = m_table->currentRow();
    updateImage();
}

void TSubseriesDialog::itemDoubleClickedSlot(QTableWidgetItem*) {
    m_selected = m_table->currentRow();
    accept();
}

/// A slice that can't be read leaves the last picture.
void TSubseriesDialog::updateImage() {
    // The row is -1 when the table has no current cell, and 0 is out of range while the list is
    // empty.
    if (m_selected < 0 || m_selected >= m_representatives.size()) return;
    ImageDicomData slice;
    if (!OpenDicomFile(m_representatives[m_selected], slice)) return;
    const QImage image = GetImage(slice);
    // Scaled to the fixed minimum size, so the picture can't make the label grow: 512 x 256
    // becomes 300 x 150.
    if (!image.isNull())
        m_image->setPixmap(
            QPixmap::fromImage(image).scaled(m_image->minimumSize(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
}
