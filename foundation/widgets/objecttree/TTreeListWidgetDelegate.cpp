/*
 * Paints the cells of the object tree entirely by itself, without the base class. The column
 * decides what is drawn, and the data comes from the roles that ObjectTree sets. The row's eye is
 * looked up for each cell, so a hidden object fades in all three columns. Row heights and the
 * bar's margin are shared with ObjectTree, which computes with them.
 */
#include "foundation/widgets/objecttree/TTreeListWidgetDelegate.h"

#include <QPainter>

#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/objecttree/ObjectTree.h"
#include "foundation/widgets/xColorScheme.h"

int TTreeListWidgetDelegate::BarMargin() {
    // ObjectTree::OpacityAt subtracts the same margin; a different one there would shift the value
    // away from the pointer.
    return adjustWidth(4);
}

QSize TTreeListWidgetDelegate::sizeHint(const QStyleOptionViewItem& option, const QModelIndex& index) const {
    const QSize size = QStyledItemDelegate::sizeHint(option, index);
    // The height depends on the font and the scale but not on the row, as the tree's uniform row
    // heights require. At normal scale a font 16 high gives 24 and one 26 high gives 30.
    return {size.width(), std::max(option.fontMetrics.height(), adjustHeight(20)) + adjustHeight(4)};
}

void TTreeListWidgetDelegate::paint(QPainter* painter, const QStyleOptionViewItem& option,
                                    const QModelIndex& index) const {
    const QColor text = SchemeColor(&TColorScheme::ViewerTextColor);
    const QVariant eye = index.siblingAtColumn(ObjectTree::Eye).data(Qt::CheckStateRole);
    painter->save();
    painter->setRenderHint(QPainter::Antialiasing);
    if (option.state.testFlag(QStyle::State_Selected))
        painter->fillRect(option.rect, option.palette.color(QPalette::Highlight));
    // A kind with some objects shown is partly checked and keeps full strength.
    painter->setOpacity(eye.toInt() == Qt::Unchecked ? 0.5 : 1);  // what is hidden steps back
    if (index.column() == ObjectTree::Name) {
        // What is left for the text: the square takes its share from the left and the mark from
        // the right before the name is cut to fit.
        QRect rest = option.rect;
        const QVariant colour = index.data(Qt::DecorationRole);
        if (colour.isValid()) {
            const int side = adjustHeight(12);
            painter->setPen(QColor(128, 128, 128));  // it may be as light or dark as the list
            painter->setBrush(colour.value<QColor>());
            painter->drawRoundedRect(QRect(rest.x(), rest.center().y() - side / 2, side, side), 2, 2);
            // At normal scale the text starts 12 + 6 = 18 pixels further right.
            rest.setLeft(rest.x() + side + adjustWidth(6));
        }
        if (const QString mark = index.data(ObjectTree::Mark).toString(); !mark.isEmpty()) {
            const QSize size = adjustSz({13, 13});
            rest.setRight(rest.right() - size.width() - adjustWidth(2));
            painter->drawPixmap(rest.right(), rest.center().y() - size.height() / 2, IconPixmap(mark, size, text));
        }
        painter->setPen(text);
        // The name is shortened with the metrics of this font, so it must be drawn with it too.
        painter->setFont(option.font);
        painter->drawText(rest, Qt::AlignVCenter | Qt::AlignLeft,
                          option.fontMetrics.elidedText(index.data().toString(), Qt::ElideRight, rest.width()));
    } else if (index.column() == ObjectTree::Eye) {
        const QSize size = adjustSz({16, 16});
        const QRect place(option.rect.center() - QPoint(size.width() / 2, size.height() / 2), size);
        painter->drawPixmap(place.topLeft(), IconPixmap(eye.toInt() == Qt::Unchecked ? "eye-off" : "eye", size, text));
    } else if (const QVariant opacity = index.data(ObjectTree::OpacityValue); opacity.isValid()) {
        QRectF bar = option.rect.adjusted(BarMargin(), 0, -BarMargin(), 0);
        bar = QRectF(bar.x(), bar.center().y() - 2, bar.width(), 4);
        painter->setPen(Qt::NoPen);
        painter->setBrush(QColor(128, 128, 128, 100));
        painter->drawRoundedRect(bar, 2, 2);
        // The pale track has been drawn at full width; a bar 38 wide at opacity 0.5 is now covered
        // for 19 pixels.
        bar.setWidth(bar.width() * opacity.toDouble());
        painter->setBrush(SchemeColor(&TColorScheme::ToolbarToggleColor));
        painter->drawRoundedRect(bar, 2, 2);
    }
    painter->restore();
}
