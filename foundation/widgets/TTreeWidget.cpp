/*
 * Reorders top-level items by dragging and stores them as lines of text. A press notes dragStart,
 * a long enough move starts a drag that carries the row number as text, and dropEvent reads that
 * number back and moves the item. Saving and loading share one separator, so both must change
 * together. Items below the top level are neither saved nor dragged.
 */
#include "foundation/widgets/TTreeWidget.h"

#include <QApplication>
#include <QDrag>
#include <QMimeData>
#include <QMouseEvent>
#include <QSaveFile>
#include <QScrollBar>

namespace {

constexpr char separator[] = ":::";

void AcceptText(QDropEvent* event) {
    if (event->mimeData()->hasFormat("text/plain"))
        event->acceptProposedAction();
    else
        event->ignore();
}

}  // namespace

TTreeWidget::TTreeWidget(QWidget* parent) : QTreeWidget(parent) {
    setSelectionMode(ExtendedSelection);
    setAcceptDrops(true);
    for (QScrollBar* bar : {horizontalScrollBar(), verticalScrollBar()})
        connect(bar, &QScrollBar::valueChanged, this, &TTreeWidget::updateWidget);
}

// Stores the colours; they show after the next setBlackStyleSheet.
void TTreeWidget::setColors(QString background, QString border) {
    if (!background.isEmpty()) backgroundColor = background;
    if (!border.isEmpty()) borderColor = border;
}

void TTreeWidget::setBlackStyleSheet() {
    const QString rules =
        "TTreeWidget { background-color: %1; selection-color: #FFFFFF; selection-background-color: #969696; color: "
        "#FFFFFF; border: 1px outset %2; }"
        "TTreeWidget::item:selected { background: rgba(150, 150, 150, 100%); color: #FFFFFF; }"
        "TTreeWidget QHeaderView, TTreeWidget QHeaderView::section { color: #FFFFFF; background-color: #000000; }";
    setStyleSheet(QString(rules).replace("%1", backgroundColor).replace("%2", borderColor));
}

bool TTreeWidget::saveToFile(QString fileName) const {
    QSaveFile file(fileName);
    if (!file.open(QIODevice::WriteOnly | QIODevice::Text)) return false;
    for (int row = 0; row < topLevelItemCount(); ++row) {
        QStringList texts;
        for (int column = 0; column < topLevelItem(row)->columnCount(); ++column)
            // A line feed would begin another item.
            texts << topLevelItem(row)->text(column).replace('\n', ' ');
        file.write(texts.join(separator).toUtf8() + '\n');
    }
    // The results of write need no check of their own, since QSaveFile refuses to commit after a
    // write error. The old file is replaced at this point and not before.
    return file.flush() && file.commit();
}

bool TTreeWidget::loadFromFile(QString fileName) {
    QFile file(fileName);
    if (!file.open(QIODevice::ReadOnly | QIODevice::Text)) return false;
    while (!file.atEnd()) {
        QByteArray line = file.readLine();
        // The last line may lack its line feed. An empty line becomes an item with one empty
        // column.
        if (line.endsWith('\n')) line.chop(1);
        addTopLevelItem(new QTreeWidgetItem(QString::fromUtf8(line.constData()).split(separator)));
    }
    return true;
}

void TTreeWidget::mousePressEvent(QMouseEvent* event) {
    // Comes first, so that the current item is already the pressed one when treeClicked is handled
    // and when a drag begins.
    QTreeWidget::mousePressEvent(event);
    emit treeClicked();
    if (event->button() == Qt::LeftButton) dragStart = event->pos();
}

void TTreeWidget::mouseMoveEvent(QMouseEvent* event) {
    if (!(event->buttons() & Qt::LeftButton)) return;
    if ((event->pos() - dragStart).manhattanLength() < QApplication::startDragDistance()) return;
    // Gives -1 for a nested item or when there is no current item.
    const int row = indexOfTopLevelItem(currentItem());
    if (row < 0) return;
    auto* const data = new QMimeData;
    // Row 2 with the text "Head" travels as "2,Head". One arg call fills both places, so a "%1"
    // inside the item's text stays as it is.
    data->setText(QString("%1,%2").arg(QString::number(row), currentItem()->text(0)));
    auto* const drag = new QDrag(this);
    drag->setMimeData(data);
    drag->exec(Qt::CopyAction | Qt::MoveAction);
}

void TTreeWidget::dragEnterEvent(QDragEnterEvent* event) {
    AcceptText(event);
}
void TTreeWidget::dragMoveEvent(QDragMoveEvent* event) {
    AcceptText(event);
}

void TTreeWidget::dropEvent(QDropEvent* event) {
    QTreeWidgetItem* below = itemAt(event->pos());
    while (below && below->parent()) below = below->parent();
    // Taken before the item is removed. In A B C D, A dropped on C gives B C A D, and D dropped on
    // B gives A D B C. A drop on empty space moves the item to the end.
    const int target = below ? indexOfTopLevelItem(below) : topLevelItemCount() - 1;
    // Text from elsewhere names no item.
    bool isRow = false;
    const int row = event->mimeData()->text().section(',', 0, 0).toInt(&isRow);
    // A row outside the list yields null, so nothing moves, though treeChanged is still emitted.
    if (QTreeWidgetItem* const moved = isRow ? takeTopLevelItem(row) : nullptr) {
        insertTopLevelItem(target, moved);
        setCurrentItem(moved);
    }
    event->acceptProposedAction();
    emit treeChanged();
}

void TTreeWidget::keyPressEvent(QKeyEvent* event) {
    QTreeWidget::keyPressEvent(event);
    emit keyPressed(event->key());
}
