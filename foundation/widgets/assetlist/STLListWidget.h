#pragma once

#include <QListWidget>
#include <QPersistentModelIndex>
#include <QPointer>

#include "foundation/widgets/assetlist/STLListWidgetItem.h"
#include "foundation/widgets/assetlist/STLListWidgetRemoteItem.h"

class STLListRow;

/// A list of library entries, those on the disk and those that can be downloaded, with a fuzzy filter. It
/// tells which entry was chosen, asked for or is to be deleted; its owner does the rest.
///
/// Return downloads the entry that the keys stand on, Delete deletes it.
class STLListWidget : public QListWidget {
    Q_OBJECT
public:
    explicit STLListWidget(QWidget* parent = nullptr);

    STLListWidgetItem* addRemoteItem(const QString& name) { return Add(name, STLListWidgetRemoteItem::Download); }
    STLListWidgetItem* addDeleteItem(const QString& name) { return Add(name, STLListWidgetRemoteItem::Delete); }
    STLListWidgetItem* addTextItem(const QString& name) { return Add(name, STLListWidgetRemoteItem::NoIcon); }
    /// 0 to 1. The entry is found by its name or by its displayed text.
    void updateRemoteItemProgress(const QString& name, float progress, bool byDisplayedText = false);

    /// Leaves the matching rows, the best first. An empty text matches nothing.
    void ApplyFilter(QString text);
    void RemoveFilter();

    void clear();
    /// Remote rows can't be current.
    void setCurrentItem(QListWidgetItem* item);
    /// Whether another click on the selected row deselects it.
    void canDeselect(bool on) { deselectable = on; }
    bool hasToScroll() const;
    void setHoveredItemWidget(STLListWidgetRemoteItem* entry);
    /// The widget that covers the row; it is made now if the row wasn't seen yet.
    STLListWidgetRemoteItem* itemWidget(QListWidgetItem* item);

signals:
    void objectSelected(QListWidgetItem* item);
    void downloadClicked(const QString& collectionName);
    void deleteClicked(const QString& collectionName);
    void downloadItemClicked(QListWidgetItem* item);
    void deleteItemClicked(QListWidgetItem* item);

protected:
    void resizeEvent(QResizeEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void leaveEvent(QEvent* event) override;
    void updateGeometries() override;
    void scrollContentsBy(int dx, int dy) override;

private:
    STLListWidgetItem* Add(const QString& name, STLListWidgetRemoteItem::TIcon icon);
    void MakeEntry(STLListRow* row);
    void MakeSeenEntries();
    void OnButton(STLListWidgetRemoteItem* entry);
    void Reorder();
    void Restyle();
    void updateSelection();
    void updateItemWidgetStates();
    void updateCustomItemWidths();

    QPointer<STLListWidgetRemoteItem> hovered;
    bool deselectable = false;
    bool isMakingEntries = false;
    QString lastSelectedText;
    /// The remote row that the keys stand on; it is never the current one.
    QPersistentModelIndex keyRow;
};
