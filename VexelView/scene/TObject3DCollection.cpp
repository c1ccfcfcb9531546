#include "VexelView/scene/TObject3DCollection.h"

#include <QPointer>
#include <algorithm>

#include "VexelView/scene/TObject3D.h"

TObject3DCollection::TObject3DCollection(PlannerHost& host) : m_host(host) {}
TObject3DCollection::~TObject3DCollection() = default;

TObject3D* TObject3DCollection::AddObject(TObjectType type, TObjectType subType) {
    const auto maker = m_makers.find(type);
    return maker == m_makers.end() ? nullptr : AddObject(maker->second(m_host, subType));
}

TObject3D* TObject3DCollection::AddObject(std::unique_ptr<TObject3D> object) {
    if (!object) return nullptr;
    m_items.push_back(std::move(object));
    return m_items.back().get();
}

template <class Match>
TObject3D* TObject3DCollection::First(const Match& match) const {
    const auto found = std::find_if(m_items.begin(), m_items.end(), [&](const auto& item) { return match(*item); });
    return found == m_items.end() ? nullptr : found->get();
}

template <class Match>
QList<TObject3D*> TObject3DCollection::All(const Match& match) const {
    QList<TObject3D*> found;
    for (const auto& item : m_items) {
        if (match(*item)) found << item.get();
    }
    return found;
}

TObject3D* TObject3DCollection::GetItem(const QString& name) const {
    return First([&](const TObject3D& item) { return item.GetName() == name; });
}

int TObject3DCollection::GetItemIndex(const TObject3D* item) const {
    for (int i = 0; i < GetItemCount(); ++i) {
        if (GetItem(i) == item) return i;
    }
    return -1;
}

QList<TObject3D*> TObject3DCollection::AllItems() const {
    return All([](const TObject3D&) { return true; });
}

TObject3D* TObject3DCollection::GetObject3D(TObjectType type) const {
    return First([&](const TObject3D& item) { return item.GetType() == type && !item.IsDeleted(); });
}

TObject3D* TObject3DCollection::GetObject3DSubtype(TObjectType type, TObjectType subType) const {
    return First([&](const TObject3D& item) {
        return item.GetType() == type && item.GetSubType() == subType && !item.IsDeleted();
    });
}

TObject3D* TObject3DCollection::GetSelectedObject3D(TObjectType type) const {
    return First([&](const TObject3D& item) {
        return item.GetType() == type && item.IsSelected() && item.IsVisible() && !item.IsDeleted();
    });
}

int TObject3DCollection::GetSelectedObject3DIndex() const {
    return GetItemIndex(First([](const TObject3D& item) { return item.IsSelected(); }));
}

TObject3D* TObject3DCollection::ItemExist(const QString& name, TObjectType type, bool includeDeleted) const {
    return First([&](const TObject3D& item) {
        return item.GetName() == name && item.GetType() == type && (includeDeleted || !item.IsDeleted());
    });
}

TObject3D* TObject3DCollection::FindItem(const QString& name, TObjectType type) const {
    return First([&](const TObject3D& item) {
        if (item.IsDeleted()) return false;
        if (item.GetName() == name && (type == _BASE_OBJECT || item.GetType() == type)) return true;
        if (!name.isEmpty() || type == _BASE_OBJECT) return false;
        return item.GetType() == type || (item.GetSubType() == type && item.GetType() != _TOOTH_OBJECT &&
                                          item.GetType() != _REFERENCE_PLANE_OBJECT);
    });
}

TObject3D* TObject3DCollection::FindItem(const QString& name, const QString& text, TObjectType type) const {
    if (text.isEmpty()) return FindItem(name, type);
    return First([&](const TObject3D& item) {
        const QString shown = item.GetRawDisplayText().isEmpty() ? item.GetName() : item.GetRawDisplayText();
        return !item.IsDeleted() && item.GetName() == name && shown == text &&
               (type == _BASE_OBJECT || item.GetType() == type);
    });
}

QList<TObject3D*> TObject3DCollection::FindItems(const QString& name, TObjectType type) const {
    return All([&](const TObject3D& item) {
        return !item.IsDeleted() && item.GetName() == name && (type == _BASE_OBJECT || item.GetType() == type);
    });
}

QList<TObject3D*> TObject3DCollection::FindCADItems(int cadType, int cadNumber) const {
    return All([&](const TObject3D& item) { return !item.IsDeleted() && item.IsCADItem(cadType, cadNumber); });
}

int TObject3DCollection::CountItemsWithOwner(const IxPresenterWindow* window) const {
    return All([&](const TObject3D& item) { return item.IsOwner(window); }).size();
}

void TObject3DCollection::SelectItem(TObject3D* item) {
    if (!item) return;
    item->SetSelected(true);
    m_currentItem = item;
    UpdateSelection(item);
}

void TObject3DCollection::SelectItemByName(const QString& name) {
    DeSelectAll(true);
    SelectItem(GetItem(name));
}

void TObject3DCollection::DeselectItem(TObject3D* item) {
    if (item) item->SetSelected(false);
}

void TObject3DCollection::DeSelectAll(bool all) {
    // An item may go away when its drawing ends, and take others along.
    std::vector<QPointer<TObject3D>> items;
    for (const auto& item : m_items) items.emplace_back(item.get());
    for (const auto& item : items) {
        if (item && item->IsDrawing()) item->EndDraw();
        if (!item) continue;
        const bool fixture = item->GetType() == _IMPLANT_OBJECT || item->GetType() == _PIN_OBJECT;
        if (item->IsSelected() && (all || !fixture)) DeselectItem(item);
    }
}

bool TObject3DCollection::UpdateSelection(TObject3D* item) {
    bool changed = false;
    for (const auto& other : m_items) {
        const bool selected = other.get() == item;
        if (other->IsSelected() == selected) continue;
        other->SetSelected(selected);
        changed = true;
    }
    return changed;
}

void TObject3DCollection::SetModified(bool modified) {
    m_modified = modified;
    for (const auto& item : m_items) item->SetModified(modified);
}

bool TObject3DCollection::IsModified() const {
    return m_modified ||
           First([](const TObject3D& item) { return item.GetType() != _SCULPTING_OBJECT && item.IsModified(); });
}

bool TObject3DCollection::IsDrawing() const {
    return First([](const TObject3D& item) { return item.IsDrawing(); });
}

void TObject3DCollection::SetResetCrosssectionPan(bool on) {
    for (const auto& item : m_items) item->SetResetCrosssectionPan(on);
}

void TObject3DCollection::SetItemInfoVisiblility(TObjectType type, bool visible) {
    for (const auto& item : m_items) {
        if (item->GetType() == type && !item->IsDeleted()) item->SetInfoVisibility(visible);
    }
}

void TObject3DCollection::SetItemsVisiblility(TObjectType type, bool visible) {
    for (const auto& item : m_items) {
        if (item->GetType() == type && !item->IsDeleted()) item->SetVisible(visible);
    }
}

void TObject3DCollection::LockUnlockAll(TObjectType type, bool enable) {
    for (const auto& item : m_items) {
        if (item->GetType() == type) item->SetEnabled(enable);
    }
}

void TObject3DCollection::DisableObject(TObjectType type) {
    TObject3D* item = GetObject3D(type);
    if (item && item->IsEnabled()) item->SetEnabled(false);
}

void TObject3DCollection::SetFontToItems(const QFont& font) {
    for (const auto& item : m_items) item->SetFont(font);
}

void TObject3DCollection::LayoutChanged() {
    for (const auto& item : m_items) item->LayoutChanged();
}

void TObject3DCollection::SetMode(int mode) {
    m_mode = mode;
    m_nameIndex = 0;
}

void TObject3DCollection::ClearMode() {
    m_mode = 0;
    m_currentItem = nullptr;
    m_host.OnItemSelect(nullptr, true);
    m_host.UpdateToolbar();
}

void TObject3DCollection::SetNames(const QStringList& names) {
    m_names = names;
    m_nameIndex = 0;
}

void TObject3DCollection::ItemFinish(TObjectType) {}
