/*
 * Filters the rows by matching each name, hiding those that fail, then sorting all by score. Rows
 * that aren't an STLListRow stay visible.
 */
#include "foundation/widgets/assetlist/STLListRow.h"
#include "foundation/widgets/assetlist/STLListWidget.h"

void STLListWidget::ApplyFilter(QString text) {
    const QByteArray pattern = text.toUtf8();
    for (int i = 0; i < count(); ++i) {
        STLListRow* const row = STLListRow::From(item(i));
        const bool isHidden = row && !row->Match(pattern);
        if (isHidden != isRowHidden(i)) setRowHidden(i, isHidden);
    }
    Reorder();
}

void STLListWidget::RemoveFilter() {
    for (int i = 0; i < count(); ++i) {
        if (STLListRow* const row = STLListRow::From(item(i))) row->ClearMatch();
        if (isRowHidden(i)) setRowHidden(i, false);
    }
    Reorder();
}

void STLListWidget::Reorder() {
    // Ascending puts the highest score first, because operator< of the items turns scores round.
    sortItems(Qt::AscendingOrder);
    scrollToTop();
}
