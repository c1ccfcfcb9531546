/*
 * Gives rows their order. operator< turns scores round, so an ascending sort puts 155 before 127;
 * equal scores fall back to the collated text.
 */
#include "foundation/widgets/assetlist/STLListWidgetItem.h"

STLListWidgetItem::STLListWidgetItem(QString text, int type) : QListWidgetItem(nullptr, type) {
    if (!text.isEmpty()) setText(text);
}

bool STLListWidgetItem::operator<(const QListWidgetItem& other) const {
    const auto* const item = dynamic_cast<const STLListWidgetItem*>(&other);
    if (!item) return QListWidgetItem::operator<(other);
    return sortValue != item->sortValue ? sortValue > item->sortValue : Key() < item->Key();
}

void STLListWidgetItem::setData(int role, const QVariant& value) {
    // The cached key belongs to the old text; without the reset the row would sort by it still.
    if (role == Qt::UserRole) key.reset();
    QListWidgetItem::setData(role, value);
}

const QCollatorSortKey& STLListWidgetItem::Key() const {
    static const QCollator collator;
    if (!key) key = collator.sortKey(data(Qt::UserRole).toString());
    return *key;
}
