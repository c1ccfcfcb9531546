#pragma once

#include <QFont>
#include <QObject>
#include <QStringList>
#include <functional>
#include <map>
#include <memory>
#include <vector>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/scene/ObjectTypes.h"
#include "VexelView/scene/PlannerHost.h"

class TObject3D;

/// Owns scene objects in their order, finds, selects and deletes them, and keeps them in the project.
/// Implants, pins, panoramic curves and meshes stay in the list when they are deleted, hidden and flagged, so
/// that undo can bring them back; `force` destroys them at once. "Live" means not flagged.
class TObject3DCollection : public QObject {
    Q_OBJECT

public:
    using ObjectMaker = std::function<std::unique_ptr<TObject3D>(PlannerHost&, TObjectType subType)>;

    explicit TObject3DCollection(PlannerHost& host);
    ~TObject3DCollection() override;

    PlannerHost& Host() const { return m_host; }

    /// Tells how objects of a type are made. Modules above this one add theirs.
    void RegisterObject(TObjectType type, ObjectMaker maker) { m_makers[type] = std::move(maker); }
    /// A new object at the end of the list, or null for a type that nobody registered.
    virtual TObject3D* AddObject(TObjectType type, TObjectType subType = _BASE_OBJECT);
    TObject3D* AddObject(std::unique_ptr<TObject3D> object);

    // Look-ups give the first match, or null.
    int GetItemCount() const { return static_cast<int>(m_items.size()); }
    TObject3D* GetItem(int index) const { return m_items[std::size_t(index)].get(); }
    TObject3D* GetItem(const QString& name) const;  ///< deleted ones too
    int GetItemIndex(const TObject3D* item) const;  ///< -1: not in the list
    QList<TObject3D*> AllItems() const;
    TObject3D* GetObject3D(TObjectType type) const;
    TObject3D* GetObject3DSubtype(TObjectType type, TObjectType subType) const;
    TObject3D* GetSelectedObject3D(TObjectType type) const;  ///< live and visible
    int GetSelectedObject3DIndex() const;
    TObject3D* ItemExist(const QString& name, TObjectType type, bool includeDeleted) const;
    /// Live, of that name and type. Type 0: any. Without a name, also by sub type.
    TObject3D* FindItem(const QString& name, TObjectType type = _BASE_OBJECT) const;
    /// Live, with that name and that text shown. Without a text as above.
    TObject3D* FindItem(const QString& name, const QString& text, TObjectType type) const;
    QList<TObject3D*> FindItems(const QString& name, TObjectType type = _BASE_OBJECT) const;
    QList<TObject3D*> FindCADItems(int cadType, int cadNumber) const;
    int CountItemsWithOwner(const IxPresenterWindow* window) const;

    // Selection.
    TObject3D* CurrentItem() const { return m_currentItem; }
    void SelectItem(TObject3D* item);
    void SelectItemByName(const QString& name);
    void DeselectItem(TObject3D* item);
    /// Ends every drawing. Implants and pins keep their selection unless `all` is set.
    void DeSelectAll(bool all);
    virtual bool UpdateSelection(TObject3D* item);  ///< true when anything changed

    // Changes of many.
    virtual void SetModified(bool modified);
    virtual bool IsModified() const;
    bool IsDrawing() const;
    void SetResetCrosssectionPan(bool on);
    void SetItemInfoVisiblility(TObjectType type, bool visible);
    void SetItemsVisiblility(TObjectType type, bool visible);
    void LockUnlockAll(TObjectType type, bool enable);
    void DisableObject(TObjectType type);
    void SetFontToItems(const QFont& font);
    void LayoutChanged();

    /// Looks for what comes too close, and marks and reports it. The caller redraws.
    virtual void CheckConflicts() {}

    // What the next mouse action creates or edits; the values belong to the collections. 0: nothing.
    int GetMode() const { return m_mode; }
    virtual void SetMode(int mode);
    virtual void ClearMode();
    /// Names for the objects that come next.
    void SetNames(const QStringList& names);
    QString NextName() { return m_names.value(m_nameIndex++); }
    QStringList NamesLeft() const { return m_names.mid(m_nameIndex); }

    // Deletion. True when an object was deleted.
    virtual bool DeleteItemIndex(int index, bool force = false);
    bool DeleteItem(const TObject3D* item, bool force = false);
    bool DeleteItem(const QString& name, bool force = false);  ///< every object of that name
    bool unDeleteItem(const QString& name);
    void DeleteInvalidObjects();
    void DeleteAllItems();
    void DeleteAllItemsExcept(TObjectType type);
    int DeleteAllItemsWithOwner(const IxPresenterWindow* window);  ///< how many are left

    // The project. `prefix` ends in "::".
    /// Fails when an object can't be written: such a document would lose it. Invalid objects are deleted first.
    virtual Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix);
    /// A short record of each live implant and pin.
    virtual void SaveInfoToXML(xVarororAzerudiDocument& document, const QString& prefix) const;
    /// Checks a document that was read back: every mesh object must have its file in it.
    virtual Status ValidateXMLFile(const xVarororAzerudiDocument& document,
                                   const QString& prefix = "COLLECTION_3D::") const;
    /// Adds what was saved. The failure names the objects that couldn't be read; their records are kept as they
    /// are and written back by the next SaveToXML.
    virtual Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix);
    virtual Status LoadFromMinimalXML(const xVarororAzerudiDocument& document, const QString& prefix);
    int UnreadRecords() const { return m_unreadCount; }

public slots:
    virtual void ItemFinish(TObjectType type);

protected:
    /// Whether the project keeps an object.
    virtual bool IsSaved(const TObject3D& item) const;

private:
    template <class Match>
    TObject3D* First(const Match& match) const;
    template <class Match>
    QList<TObject3D*> All(const Match& match) const;
    template <class Match>
    void DestroyAll(const Match& match);
    void Destroy(int index);
    void KeepRecord(const xVarororAzerudiDocument& document, const QString& path);

    PlannerHost& m_host;
    std::map<TObjectType, ObjectMaker> m_makers;
    std::vector<std::unique_ptr<TObject3D>> m_items;
    TObject3D* m_currentItem = nullptr;
    xVarororAzerudiDocument m_unread;  // records under their number
    int m_unreadCount = 0;
    QStringList m_names;
    int m_nameIndex = 0;
    int m_mode = 0;
    bool m_modified = false;
};
