#pragma once

#include <QStyledItemDelegate>

class QListWidget;

/// Paints the background of rows that are covered by a widget, and other rows whole.
class STLStyledListWidgetItem : public QStyledItemDelegate {
public:
    explicit STLStyledListWidgetItem(QListWidget* list);
    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;

private:
    QListWidget* list;
};
