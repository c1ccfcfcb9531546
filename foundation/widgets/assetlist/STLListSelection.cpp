/*
 * Handles the choice of a row by mouse and keys. A click, real or emitted by keyPressEvent, leads
 * to updateSelection, which for a remote row clears the current item and remembers the row in
 * keyRow instead. Selected and hovered states are passed on to the entry widgets that exist.
 */
#include <QKeyEvent>

#include "foundation/widgets/assetlist/STLListRow.h"
#include "foundation/widgets/assetlist/STLListWidget.h"

namespace {

bool IsRemote(QListWidgetItem* item) {
    const STLListRow* const row = STLListRow::From(item);
    return row && row->IsRemote();
}

bool IsMoving(int key) {
    switch (key) {
        case Qt::Key_Home:
        case Qt::Key_End:
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            return true;
        default:
            return false;
    }
}

}  // namespace

void STLListWidget::updateSelection() {
    QListWidgetItem* const current = currentItem();
    // Taken before the current item is cleared. A persistent index follows its row through sorting
    // and turns invalid when the row is removed.
    keyRow = IsRemote(current) ? QPersistentModelIndex(indexFromItem(current)) : QPersistentModelIndex();
    if (!current || keyRow.isValid()) {
        setCurrentItem(nullptr);
        emit objectSelected(nullptr);
        return;
    }
    if (deselectable) {
        if (current->text() == lastSelectedText) {
            lastSelectedText.clear();
            setCurrentItem(nullptr);
            emit objectSelected(nullptr);
            return;
        }
        lastSelectedText = current->text();
    }
    emit objectSelected(current);
    updateItemWidgetStates();
}

// QListWidget's method isn't virtual, so remote rows are refused only in calls made through
// STLListWidget.
void STLListWidget::setCurrentItem(QListWidgetItem* item) {
    if (IsRemote(item)) return;
    QListWidget::setCurrentItem(item);
    if (item && deselectable) lastSelectedText = item->text();
    updateItemWidgetStates();
}

void STLListWidget::updateItemWidgetStates() {
    for (int i = 0; i < count(); ++i) {
        const STLListRow* const row = STLListRow::From(item(i));
        if (!row || !row->Entry()) continue;
        row->Entry()->SetSelected(row->isSelected());
        row->Entry()->SetHovered(row->Entry() == hovered);
    }
}

void STLListWidget::setHoveredItemWidget(STLListWidgetRemoteItem* entry) {
    if (hovered == entry) return;
    hovered = entry;
    updateItemWidgetStates();
}

void STLListWidget::leaveEvent(QEvent* event) {
    QListWidget::leaveEvent(event);
    setHoveredItemWidget(nullptr);
}

void STLListWidget::keyPressEvent(QKeyEvent* event) {
    const int key = event->key();
    QListWidgetItem* const stand = currentItem() ? currentItem() : itemFromIndex(keyRow);
    const bool isReturn = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (stand && !stand->isHidden() && (IsRemote(stand) ? isReturn : key == Qt::Key_Delete)) {
        if (STLListWidgetRemoteItem* const entry = itemWidget(stand)) entry->pressButton();
        return;
    }
    // Remote rows don't stay current, but the keys go on from them.
    if (IsMoving(key) && stand && !currentItem())
        selectionModel()->setCurrentIndex(indexFromItem(stand), QItemSelectionModel::NoUpdate);
    QAbstractItemView::keyPressEvent(event);
    if (!IsMoving(key) || !currentItem()) return;
    // Down from a local row to a remote one: itemClicked makes updateSelection clear the current
    // item and set keyRow, whose entry is then shown as hovered. On a local row keyRow is invalid,
    // and the hover goes out.
    if (currentItem() != stand) {
        emit itemClicked(currentItem());
        setHoveredItemWidget(itemWidget(itemFromIndex(keyRow)));
    } else if (IsRemote(stand)) {
        // The keys couldn't move further, as at the end of the list. The remote row stops being
        // current, and keyRow still holds it.
        setCurrentItem(nullptr);
    }
}
