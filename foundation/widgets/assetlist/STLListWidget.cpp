/*
 * Holds the rows and makes their entry widgets late. Add appends a bare row; scrolling and new
 * geometry lead to MakeSeenEntries, which makes entries for the rows in view through itemWidget
 * and MakeEntry. A click on an entry's button comes back to OnButton, which finds the row and
 * emits the download or delete signals.
 */
#include "foundation/widgets/assetlist/STLListWidget.h"

#include <QScrollBar>

#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/assetlist/STLListRow.h"
#include "foundation/widgets/assetlist/STLStyledListWidgetItem.h"
#include "foundation/widgets/xColorScheme.h"

STLListWidget::STLListWidget(QWidget* parent) : QListWidget(parent) {
    setItemDelegate(new STLStyledListWidgetItem(this));
    connect(this, &QListWidget::itemClicked, this, &STLListWidget::updateSelection);
    connect(this, &QListWidget::itemSelectionChanged, this, &STLListWidget::updateItemWidgetStates);
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, &STLListWidget::Restyle);
    Restyle();
}

/// One sheet for all entries: parsing it for each takes longer than all else.
void STLListWidget::Restyle() {
    // Entries are children of the viewport and inherit its sheet; those that exist must then take
    // their colours from it again.
    setFileStylesheet("stllib_stylesheet.txt", viewport());
    for (int i = 0; i < count(); ++i)
        if (auto* const row = STLListRow::From(item(i)); row && row->Entry()) row->Entry()->UpdateStyleState();
}

STLListWidgetItem* STLListWidget::Add(const QString& name, STLListWidgetRemoteItem::TIcon icon) {
    auto* const row = new STLListRow(name, icon);
    row->setSizeHint(adjustSz({viewport()->width(), 26}));
    insertItem(count(), row);
    return row;
}

STLListWidgetRemoteItem* STLListWidget::itemWidget(QListWidgetItem* item) {
    STLListRow* const row = STLListRow::From(item);
    if (row && !row->Entry()) MakeEntry(row);
    return row ? row->Entry() : nullptr;
}

void STLListWidget::MakeEntry(STLListRow* row) {
    STLListWidgetRemoteItem* const entry = row->MakeEntry();
    setItemWidget(row, entry);
    connect(entry, &STLListWidgetRemoteItem::hoverChanged, this, [this](STLListWidgetRemoteItem* changed, bool on) {
        // A leave counts only for the entry that is hovered now, so it can't clear the mark that
        // another row has got meanwhile, by mouse or keys.
        if (on || changed == hovered) setHoveredItemWidget(on ? changed : nullptr);
    });
    connect(entry, &STLListWidgetRemoteItem::downloadClicked, this, [this, entry] { OnButton(entry); });
    // updateItemWidgetStates skips rows without a widget, so a new one has to catch up.
    entry->SetSelected(row->isSelected());
}

/// Thousands of rows are quick to fill because only those in view have widgets.
void STLListWidget::MakeSeenEntries() {
    // Asking for item geometry can run a pending layout, whose updateGeometries leads back here.
    if (isMakingEntries) return;
    isMakingEntries = true;
    const int bottom = viewport()->height();
    const QModelIndex first = indexAt({1, 0});
    // With rows 26 high, a viewport of 260 and row 40 at its top, rows 40 to 50 get entries; row
    // 51 starts at 286 and ends the loop. If no row is at the top, as in an empty list, nothing is
    // made.
    for (int i = first.isValid() ? first.row() : count(); i < count(); ++i) {
        if (isRowHidden(i)) continue;
        if (visualItemRect(item(i)).top() > bottom) break;
        itemWidget(item(i));
    }
    isMakingEntries = false;
}

void STLListWidget::updateGeometries() {
    QListWidget::updateGeometries();
    MakeSeenEntries();
}

void STLListWidget::scrollContentsBy(int dx, int dy) {
    QListWidget::scrollContentsBy(dx, dy);
    MakeSeenEntries();
}

void STLListWidget::OnButton(STLListWidgetRemoteItem* entry) {
    STLListRow* row = nullptr;
    for (int i = 0; i < count() && !(row && row->Entry() == entry); ++i) row = STLListRow::From(item(i));
    // The loop may also end on the last row without a find.
    if (!row || row->Entry() != entry) return;

    // The owner may fill the list anew at the first signal.
    const QPersistentModelIndex index = indexFromItem(row);
    if (row->IsRemote()) {
        emit downloadClicked(row->name);
        if (index.isValid()) emit downloadItemClicked(row);
        return;
    }
    const QString text = row->text().trimmed();
    emit deleteClicked(text.isEmpty() ? row->name : text);
    if (index.isValid()) emit deleteItemClicked(row);
}

void STLListWidget::updateRemoteItemProgress(const QString& name, float progress, bool byDisplayedText) {
    for (int i = 0; i < count(); ++i) {
        STLListRow* const row = STLListRow::From(item(i));
        if (!row || !row->IsRemote()) continue;
        if ((byDisplayedText ? row->data(Qt::UserRole).toString() : row->name) != name) continue;
        row->SetProgress(progress);
        return;
    }
}

void STLListWidget::clear() {
    // keyRow needs no reset, since it turns invalid with its row.
    QListWidget::clear();
    hovered = nullptr;
    lastSelectedText.clear();
}

bool STLListWidget::hasToScroll() const {
    // Takes each row to be as high as the last: 30 rows of 26 need 780 and have to scroll in a
    // height of 560.
    return count() > 0 && count() * rectForIndex(indexFromItem(item(count() - 1))).height() > height();
}

void STLListWidget::updateCustomItemWidths() {
    const int width = viewport()->width();
    if (width < 1) return;
    // One new layout, not an update for each row.
    const QSignalBlocker quiet(model());
    for (int i = 0; i < count(); ++i)
        if (STLListRow::From(item(i)) && item(i)->sizeHint().width() != width)
            item(i)->setSizeHint({width, item(i)->sizeHint().height()});
    // The blocked model can't tell the view of the new sizes, so the layout is asked for here.
    scheduleDelayedItemsLayout();
}

void STLListWidget::resizeEvent(QResizeEvent* event) {
    QListWidget::resizeEvent(event);
    updateCustomItemWidths();
}
