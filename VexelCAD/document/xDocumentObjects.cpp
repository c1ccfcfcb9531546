/*
 * Edits that may be undone are wrapped in records and handed to Do, while the loaders' pair,
 * AppendVisualObjects and EraseVisualObjects, changes the list directly and then calls Changed.
 * Lookups scan that list from the front, so its order decides between objects that match equally.
 * Grouping asks the workflows for their objects and sorts what is left over by number and then by
 * name; the search for unarranged objects is built on it. The selection holds objects of the same
 * list, so deleting takes them out of it before they leave the list.
 */
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xDocumentUndo.h"

void xDocument::AddVisualObject(const std::shared_ptr<xVisualObject>& object, bool undo) {
    if (!object) return;
    // An object that is left out of saving passes false for `stored`, since adding it alters
    // nothing that a project holds.
    Do(std::make_unique<xDocumentAddVisualObjectUndo>(this, object), undo, QObject::tr("Add Object"),
       !object->GetDisableSave());
}

void xDocument::AppendVisualObjects(const std::vector<std::shared_ptr<xVisualObject>>& objects) {
    m_content.objects.insert(m_content.objects.end(), objects.begin(), objects.end());
    Changed();
}

void xDocument::EraseVisualObjects(const std::function<bool(const std::shared_ptr<xVisualObject>&)>& which) {
    // The selection is cleared while the list still keeps the objects alive, as erasing may drop
    // the last owner. `which` is asked here and again by the erasure, so it has to give the same
    // answer both times.
    for (const auto& object : m_content.objects)
        if (which(object)) m_content.selection.Remove(object.get());
    std::erase_if(m_content.objects, which);
    Changed();
}

void xDocument::DeleteVisualObject(xVisualObject* object, bool undo) {
    DeleteVisualObjects({object}, undo);
}

void xDocument::DeleteVisualObjects(const std::vector<xVisualObject*>& objects, bool undo) {
    std::vector<std::shared_ptr<xVisualObject>> found;
    // Pointers that aren't in the document, null among them, are dropped here. The shared pointers
    // in `found` keep the objects alive until all the records are made.
    for (xVisualObject* object : objects)
        if (const int index = GetVisualObjectIndex(object); index >= 0) found.push_back(m_content.objects[index]);
    if (found.empty()) return;
    // One step encloses the change of selection and all the deletions, so a single undo brings
    // back both. That is why the records below pass an empty name.
    const xUndoStep step(undo ? GetUndoManager().get() : nullptr,
                         found.size() == 1 ? QObject::tr("Delete Object") : QObject::tr("Remove Object"));
    // First, so that nobody sees a selected object that is gone.
    xSelection selection = m_content.selection;
    for (const auto& object : found) selection.Remove(object.get());
    SetSelection(selection, nullptr, undo);
    for (const auto& object : found)
        Do(std::make_unique<xDocumentDeleteVisualObjectUndo>(this, object), undo, {}, !object->GetDisableSave());
    // Without `undo` no repaint is asked for here.
    if (undo && GetDocumentState()) GetDocumentState()->SceneRepaint();
}

int xDocument::DuplicateVisualObject(int index, bool undo, bool select) {
    if (index < 0 || index >= static_cast<int>(m_content.objects.size())) return -1;
    const std::shared_ptr<xVisualObject> copy = m_content.objects[index]->Clone(false);
    // The copy gets its own number before it is added. GetVisualObjectById returns the first
    // match, so a copy that shared the original's number would stay hidden behind it.
    copy->SetId(GetFirstAvailableObjectId());
    {
        // Adding and selecting become one step in the history. The inner block closes that step
        // before the repaint.
        const xUndoStep step(undo ? GetUndoManager().get() : nullptr, QObject::tr("Duplicate Object"));
        AddVisualObject(copy, undo);
        xSelection selection;
        selection.Add(copy.get());
        if (select) SetSelection(selection, nullptr, undo);
    }
    if (GetDocumentState()) GetDocumentState()->SceneRepaint();
    return copy->GetId();
}

xVisualObject* xDocument::GetVisualObjectById(int id) const {
    for (const auto& object : m_content.objects)
        if (object->GetId() == id) return object.get();
    return nullptr;
}

xMeshLabel* xDocument::GetMeshLabelById(int id) const {
    // The cast passes null through, so a missing object needs no check of its own.
    return dynamic_cast<xMeshLabel*>(GetVisualObjectById(id));
}

int xDocument::GetVisualObjectIndex(const xVisualObject* object) const {
    const auto& objects = m_content.objects;
    // Addresses are compared and nothing is read through `object`, so a pointer from elsewhere
    // simply isn't found.
    const auto found = std::find_if(objects.begin(), objects.end(), [&](const auto& o) { return o.get() == object; });
    return found == objects.end() ? -1 : static_cast<int>(found - objects.begin());
}

int xDocument::GetNumberOfVisibleObjects() const {
    return static_cast<int>(std::count_if(m_content.objects.begin(), m_content.objects.end(),
                                          [](const auto& object) { return object->GetVisibility(); }));
}

xVisualObject* xDocument::GetVisualObjectByNameObjectType(const QString& name, TCADObjectType type,
                                                          bool unarrangedOnly) const {
    const auto matches = [&](const xVisualObject* object) {
        return object->GetName() == name && object->GetType() == type;
    };
    // The two searches may pick different objects when several match. With matches numbered 9 and
    // 4 in list order, the plain search returns 9; the unarranged one, outside the surgical guide
    // mode, returns 4, because the groups are sorted by number.
    if (unarrangedOnly) {
        const auto objects = GetUnarrangedVisualObjects();
        const auto found = std::find_if(objects.begin(), objects.end(), matches);
        return found == objects.end() ? nullptr : *found;
    }
    for (const auto& object : m_content.objects)
        if (matches(object.get())) return object.get();
    return nullptr;
}

std::shared_ptr<xVisualObject> xDocument::GetExportToFileObject(xVisualObject* object) const {
    // Workflows are asked in their order and the first answer that isn't null wins. In other modes
    // none is asked, and the object stands for itself.
    if (m_content.mode == TMode::CAD_RECONSTRUCTION)
        for (const auto& reconstruction : m_content.reconstructions)
            if (auto other = reconstruction->GetExportToFileObject(object)) return other;
    return nullptr;
}

void xDocument::SetActiveSelected(const xVisualObject* object) {
    // The number is kept instead of the pointer, so once the object is deleted
    // GetActiveSelectedObject finds null and not a dangling address.
    m_activeSelected = object ? object->GetId() : -1;
}

void xDocument::SetSelection(const xSelection& selection, IxObjectsChangeEvent* sender, bool undo) {
    // An equal selection ends here, so it leaves no empty step in the history.
    if (selection.HasSameEntries(m_content.selection)) return;
    Do(std::make_unique<xDocumentSetSelectionUndo>(this, selection, sender), undo, QObject::tr("Selection"));
}

bool xObjectsGroup::ContainsObject(const xVisualObject* object) const {
    return std::any_of(groups.begin(), groups.end(), [&](const xObjectsSubGroup& group) {
        return std::find(group.objects.begin(), group.objects.end(), object) != group.objects.end();
    });
}

std::vector<std::unique_ptr<xObjectsGroup>> xDocument::GetObjectGroups() const {
    std::vector<std::unique_ptr<xObjectsGroup>> groups;
    // Without objects there are no groups at all, not even empty ones for existing workflows.
    if (m_content.objects.empty()) return groups;
    for (const auto& reconstruction : m_content.reconstructions)
        groups.push_back(std::make_unique<xObjectsGroup>(
            xObjectsGroup{reconstruction.get(), reconstruction->GetReconstructionObjects(true)}));

    std::vector<xVisualObject*> rest;
    // This has to run while `groups` holds just the workflows' groups. An object found in none of
    // them belongs to the rest.
    for (const auto& object : m_content.objects)
        if (std::none_of(groups.begin(), groups.end(), [&](const auto& g) { return g->ContainsObject(object.get()); }))
            rest.push_back(object.get());
    if (rest.empty()) return groups;
    // Sorting first also orders the subgroups, which are made as their names turn up. Numbers 7
    // and 5 of type A and 3 of type B become 3, 5, 7, which gives B with 3 and then A with 5 and
    // 7.
    std::stable_sort(rest.begin(), rest.end(), [](auto* a, auto* b) { return a->GetId() < b->GetId(); });
    auto unarranged = std::make_unique<xObjectsGroup>();
    for (xVisualObject* object : rest) {
        QString name = GetObjectTypes().value(static_cast<int>(object->GetType()), QObject::tr("Unknown"));
        // Beside a guide, what belongs to one implant stands together.
        if (m_content.mode == TMode::CAD_SURGICAL_GUIDE && !object->GetRawInfoText().isEmpty())
            name = object->GetRawInfoText();
        auto& list = unarranged->groups;
        auto group = std::find_if(list.begin(), list.end(), [&](const auto& g) { return g.name == name; });
        // The iterator is taken from the insertion because a growing vector may move its elements
        // and invalidate the old one.
        if (group == list.end()) group = list.insert(list.end(), {name, {}});
        group->objects.push_back(object);
    }
    const bool last = m_content.mode == TMode::CAD_IP_TEETH_SETUP;
    // The rest comes last in the teeth setup mode and first in the others.
    groups.insert(last ? groups.end() : groups.begin(), std::move(unarranged));
    return groups;
}

std::vector<xVisualObject*> xDocument::GetUnarrangedVisualObjects() const {
    std::vector<xVisualObject*> objects;
    // The null workflow marks the group of the rest. The groups are temporary, but the collected
    // pointers stay valid because the document owns the objects.
    for (const auto& group : GetObjectGroups())
        if (!group->reconstruction)
            for (const auto& sub : group->groups) objects.insert(objects.end(), sub.objects.begin(), sub.objects.end());
    return objects;
}

namespace {

QHash<int, QString> NameTypes(bool translated) {
    QHash<int, QString> names;
    // Types without a name get no entry, so readers of the table need a fallback, as
    // GetObjectGroups has.
    for (int type = 0; type < GetNumberOfObjectTypes(); ++type)
        if (const char* name = GetObjectTypeInfo(static_cast<TCADObjectType>(type)).name)
            names[type] = translated ? QObject::tr(name) : QString(name);
    return names;
}

}  // namespace

const QHash<int, QString>& xDocument::GetObjectTypes() {
    // Filled on the first call and kept, so the names stay in the language that was active then.
    static const QHash<int, QString> names = NameTypes(true);
    return names;
}

const QHash<int, QString>& xDocument::GetRawObjectTypes() {
    static const QHash<int, QString> names = NameTypes(false);
    return names;
}

QString xDocument::GetBoneType(int jaw) {
    return jaw == Maxilla    ? QObject::tr("Maxilla")
           : jaw == Mandible ? QObject::tr("Mandible")
                             : QObject::tr("Unspecified");
}
