/*
 * Arranges items in columns for a given height. Arrange computes the places without moving
 * anything; sizeHint unites them into the size wanted at the parent's present height, and
 * setGeometry shifts or mirrors them into the real rectangle.
 */
#include "foundation/widgets/panels/TVerticalFlowLayout.h"

#include <QWidget>

TVerticalFlowLayout::TVerticalFlowLayout(int margin, int hSpacing, int vSpacing)
    : hSpacing(hSpacing), vSpacing(vSpacing) {
    setContentsMargins(margin, margin, margin, margin);
}
TVerticalFlowLayout::~TVerticalFlowLayout() = default;

void TVerticalFlowLayout::setAlignment(Alignment side) {
    alignment = side;
    setGeometry(geometry());
}

void TVerticalFlowLayout::setOverlaySpacing(int pixels) {
    overlaySpacing = pixels;
    invalidate();
}

QLayoutItem* TVerticalFlowLayout::itemAt(int index) const {
    return index >= 0 && index < count() ? items[index].get() : nullptr;
}

QLayoutItem* TVerticalFlowLayout::takeAt(int index) {
    if (!itemAt(index)) return nullptr;
    // The item is released before the erase, which would otherwise delete it; from here the caller
    // owns it.
    QLayoutItem* const taken = items[index].release();
    items.erase(items.begin() + index);
    return taken;
}

std::vector<std::pair<QLayoutItem*, QRect>> TVerticalFlowLayout::Arrange(int height) const {
    std::vector<std::pair<QLayoutItem*, QRect>> places;
    QPoint at;
    int columnWidth = 0;
    for (const auto& item : items) {
        if (item->isEmpty()) continue;
        const QSize size =
            item->sizeHint().boundedTo({QLAYOUTSIZE_MAX, std::max(height, item->minimumSize().height())});
        // In a height of 100 with gaps of 5, items of 60 and 30 stand at 0 and 65, and a third
        // would start at 100 and so opens a new column. The test for y > 0 keeps an item taller
        // than the room from leaving an empty column before it.
        if (at.y() > 0 && at.y() + size.height() > height) {
            at = {at.x() + columnWidth + hSpacing, 0};
            columnWidth = 0;
        }
        places.emplace_back(item.get(), QRect(at, size));
        at.ry() += size.height() + vSpacing + overlaySpacing;
        columnWidth = std::max(columnWidth, size.width());
    }
    return places;
}

QSize TVerticalFlowLayout::sizeHint() const {
    const QMargins margins = contentsMargins();
    const int room = parentWidget() ? parentWidget()->height() - margins.top() - margins.bottom() : QLAYOUTSIZE_MAX;
    QRect all;
    for (const auto& [item, place] : Arrange(room)) all |= place;
    return all.size().grownBy(margins);
}

QSize TVerticalFlowLayout::minimumSize() const {
    QSize most(0, 0);
    for (const auto& item : items)
        if (!item->isEmpty()) most = most.expandedTo(item->minimumSize());
    return most.grownBy(contentsMargins());
}

void TVerticalFlowLayout::setGeometry(const QRect& rect) {
    QLayout::setGeometry(rect);
    const QRect room = rect.marginsRemoved(contentsMargins());
    for (const auto& [item, place] : Arrange(room.height())) {
        // QRect::right() is left + width - 1, so the two ends cancel out: in a room from 0 to 299,
        // a place from 0 to 99 lands at x = 200.
        const int x = alignment == Left ? room.left() + place.left() : room.right() - place.right();
        item->setGeometry({QPoint(x, room.top() + place.top()), place.size()});
    }
}
