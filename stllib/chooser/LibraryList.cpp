/*
 * Extends a QListWidget so that an entry can be clicked away again and only user input raises
 * objectSelected. The press notes which entry was current before it, and the release compares that
 * with the entry under the mouse.
 */
#include "stllib/chooser/LibraryList.h"

#include <QMouseEvent>

namespace stllib {

LibraryList::LibraryList(QWidget* parent) : QListWidget(parent) {
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setVerticalScrollMode(ScrollPerPixel);
    setUniformItemSizes(true);
    setTextElideMode(Qt::ElideRight);
}

bool LibraryList::Select(const QString& text) {
    for (int row = 0; row < count(); ++row) {
        if (item(row)->text() != text) continue;
        setCurrentRow(row);
        return true;
    }
    return false;
}

bool LibraryList::SelectFirst() {
    if (count() == 0) return false;
    setCurrentRow(0);
    return true;
}

void LibraryList::mousePressEvent(QMouseEvent* event) {
    // Read before the base class makes the clicked entry current; afterwards the two would match
    // and a first click would already deselect.
    m_before = currentItem();
    QListWidget::mousePressEvent(event);
}

void LibraryList::mouseReleaseEvent(QMouseEvent* event) {
    QListWidget::mouseReleaseEvent(event);
    QListWidgetItem* const clicked = itemAt(event->pos());
    if (event->button() != Qt::LeftButton || !clicked) return;
    if (m_canDeselect && clicked == m_before) setCurrentItem(nullptr);
    emit objectSelected(currentItem());
}

void LibraryList::keyPressEvent(QKeyEvent* event) {
    const QListWidgetItem* const before = currentItem();
    if (m_canDeselect && (event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace))
        setCurrentItem(nullptr);
    else
        QListWidget::keyPressEvent(event);
    // Keys that move nothing, such as Up in the first row, raise no signal.
    if (currentItem() != before) emit objectSelected(currentItem());
}

}  // namespace stllib
