/*
 * Draws a row whole unless a widget lies on it; then only the style's item background is drawn.
 * indexWidget just looks for the widget, while STLListWidget::itemWidget would make one.
 */
#include "foundation/widgets/assetlist/STLStyledListWidgetItem.h"

#include <QApplication>
#include <QListWidget>

STLStyledListWidgetItem::STLStyledListWidgetItem(QListWidget* list) : QStyledItemDelegate(list), list(list) {}

void STLStyledListWidgetItem::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const {
    if (!list->indexWidget(index)) {
        QStyledItemDelegate::paint(painter, option, index);
        return;
    }
    QStyleOptionViewItem bare = option;
    initStyleOption(&bare, index);
    // initStyleOption has filled these in from the model, so they are emptied after it.
    bare.text.clear();
    bare.icon = {};
    const QStyle* const style = option.widget ? option.widget->style() : QApplication::style();
    style->drawControl(QStyle::CE_ItemViewItem, &bare, painter, option.widget);
}
