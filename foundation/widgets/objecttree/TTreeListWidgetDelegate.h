#pragma once

#include <QStyledItemDelegate>

/// Paints the rows of the object tree: a square of the object's colour, a bar for its opacity, and the eye.
class TTreeListWidgetDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    using QStyledItemDelegate::QStyledItemDelegate;
    /// Between the bar and its column's sides.
    static int BarMargin();

    void paint(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const override;
    QSize sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const override;
};
