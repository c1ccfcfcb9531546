/*
 * Shows entry texts as tool tips at the cursor: the view's entered signal serves the open list,
 * enterEvent the closed box.
 */
#include "foundation/widgets/TToolTipCombo.h"

#include <QAbstractItemView>
#include <QCursor>
#include <QToolTip>

TToolTipCombo::TToolTipCombo(QWidget* parent) : QComboBox(parent) {
    setMouseTracking(true);
    connect(view(), &QAbstractItemView::entered, this,
            [this](const QModelIndex& index) { QToolTip::showText(QCursor::pos(), itemText(index.row()), this); });
}

void TToolTipCombo::enterEvent(QEvent* event) {
    QToolTip::showText(QCursor::pos(), itemText(currentIndex()), this);
    event->ignore();
}
