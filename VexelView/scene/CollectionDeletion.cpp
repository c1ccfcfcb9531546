/*
 * Takes objects out of the collection in one of two ways: destroying them, or hiding them in place
 * so that undo can bring them back. Single deletions and the filtered sweeps run through
 * DeleteItemIndex, which chooses the way and tidies up selector and bookmark; DeleteAllItems calls
 * Destroy directly and clears those lists as a whole. Hidden objects keep their index and still
 * count in GetItemCount.
 */
#include "VexelView/scene/TObject3D.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "foundation/log/tLog.h"

static void Trace(const QString& line) {
    tLog->writeStringToLog("TObject3DCollection::DeleteItemIndex " + line);
}

/// Whether undo may bring the object back, so that deleting only hides it.
static bool OutlivesDeletion(const TObject3D& item) {
    const TObjectType type = item.GetType(), subType = item.GetSubType();
    return type == _CPR_CURVE_OBJECT || type == _IMPLANT_OBJECT || type == _PIN_OBJECT || type == _STL_OBJECT ||
           type == _NERVE_OBJECT || subType == _IMPLANT_OBJECT || subType == _STL_OBJECT;
}

// The index must be valid. The host is told while the object is still whole and in the list; the
// object itself dies when this method returns, after m_currentItem has stopped pointing to it.
void TObject3DCollection::Destroy(int index) {
    const auto place = m_items.begin() + index;
    m_host.OnItemDestroyed(place->get());
    // Out of the list first: its end may make others look through it.
    const std::unique_ptr<TObject3D> item = std::move(*place);
    m_items.erase(place);
    if (m_currentItem == item.get()) m_currentItem = nullptr;
}

bool TObject3DCollection::DeleteItemIndex(int index, bool force) {
    Trace("Start");
    const bool found = index >= 0 && index < GetItemCount();
    if (found) {
        TObject3D* item = GetItem(index);
        // A copy, since the name is still needed below when the item may be gone.
        const QString name = item->GetName();
        Trace("GetName:" + name);
        // Sculpting objects are not saved, so losing one doesn't change the plan.
        if (item->GetType() != _SCULPTING_OBJECT) m_modified = true;
        if (force || !OutlivesDeletion(*item)) {
            Trace("forcedelete");
            Destroy(index);
            Trace("forcedelete end");
        } else {
            Trace("normaldelete");
            item->DeleteObject();
            item->EndDraw();
            Trace("normaldelete end");
        }
        m_currentItem = nullptr;
        Trace("RemoveFromItemSelector");
        m_host.RemoveFromItemSelector(name);
        m_host.DeleteBookmark(name);
    }
    Trace("End");
    return found;
}

bool TObject3DCollection::DeleteItem(const TObject3D* item, bool force) {
    tLog->writeStringToLog(item ? QString("DeleteItem%1").arg(item->GetType()) : QString("DeleteItem NULL"));
    const int index = item ? GetItemIndex(item) : -1;
    const bool deleted = index >= 0 && DeleteItemIndex(index, force);
    // Sent even if nothing was deleted; the overload by name and DeleteItemIndex don't send it.
    m_host.OnChangeItemCount();
    return deleted;
}

bool TObject3DCollection::DeleteItem(const QString& name, bool force) {
    bool deleted = false;
    // Goes backwards so that erasing doesn't shift the indices still to come, and takes all items
    // of that name. The count is read again because one deletion may remove further items: if it
    // falls from 5 to 2 at index 4, index 3 and 2 are passed over.
    for (int i = GetItemCount() - 1; i >= 0; --i) {
        if (i < GetItemCount() && GetItem(i)->GetName() == name) deleted |= DeleteItemIndex(i, force);
    }
    return deleted;
}

bool TObject3DCollection::unDeleteItem(const QString& name) {
    TObject3D* item = GetItem(name);
    if (item) item->SetDeleted(false);
    return item;
}

// Always forces, so kinds that undo could bring back are destroyed too.
template <class Match>
void TObject3DCollection::DestroyAll(const Match& match) {
    for (int i = GetItemCount() - 1; i >= 0; --i) {
        if (i < GetItemCount() && match(*GetItem(i))) DeleteItemIndex(i, true);
    }
}

void TObject3DCollection::DeleteInvalidObjects() {
    const int before = GetItemCount();
    DestroyAll([](const TObject3D& item) { return !item.IsValid(); });
    if (GetItemCount() != before) m_host.OnChangeItemCount();
}

void TObject3DCollection::DeleteAllItemsExcept(TObjectType type) {
    DestroyAll([&](const TObject3D& item) { return item.GetType() != type; });
}

// Returns how many items are left, not how many went.
int TObject3DCollection::DeleteAllItemsWithOwner(const IxPresenterWindow* window) {
    DestroyAll([&](const TObject3D& item) { return item.IsOwner(window); });
    return GetItemCount();
}

void TObject3DCollection::DeleteAllItems() {
    m_host.DeleteAllBookmarks();
    while (!m_items.empty()) Destroy(GetItemCount() - 1);
    // Records kept from a failed load go as well, or the next save would write them into the
    // emptied plan.
    m_unread.Clear();
    m_unreadCount = 0;
    m_host.ClearItemSelector();
    m_modified = true;
}
