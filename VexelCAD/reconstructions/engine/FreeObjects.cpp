/*
 * Remembers the document's objects that belong to no reconstruction, tells whether they have
 * changed and brings them back. Built from the document, it holds a full snapshot; built from a
 * list of numbers, it knows only which objects were visible. `Restore` uses the snapshot up, while
 * `RestoreLook` can be called repeatedly before that.
 */
#include "VexelCAD/reconstructions/engine/FreeObjects.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <typeinfo>

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/city_hash.h"

// Holds an object in one of two ways: a plain mesh stays the same object and gets its content
// back, any other is replaced by a clone made beforehand.
struct FreeObjects::Kept {
    std::shared_ptr<xVisualObject> object;
    bool visible;
    double opacity;
    xColor color;
    QString name, text;
    vtkNew<vtkMatrix4x4> place{};
    vtkMTimeType changed = 0;                       ///< of a plain mesh,
    xMeshContent content{};                         ///< which gets this back
    std::shared_ptr<xVisualObject> copy = nullptr;  ///< takes the place of any other object
};

FreeObjects::FreeObjects() {
    for (const auto& object : Find()) {
        if (object->GetVisibility()) m_seen << QString::number(object->GetId());
        Kept& kept = m_kept.emplace_back(Kept{object, object->GetVisibility(), object->GetOpacity(), object->GetColor(),
                                              object->GetName(), object->GetRawDisplayText()});
        kept.place->DeepCopy(object->GetTransform()->GetMatrix());
        // Compares the exact type: classes derived from `xMeshLabel` take the other branch, since
        // they may hold more than `CopyContent` covers.
        if (typeid(*object) == typeid(xMeshLabel)) {
            kept.changed = object->GetMesh()->GetMTime();
            kept.content = static_cast<const xMeshLabel&>(*object).CopyContent();
        } else {
            kept.copy = object->Clone(false);
            // The clone takes over the number, so that whatever refers to the object by it still
            // finds it.
            kept.copy->SetId(object->GetId());
        }
    }
}

FreeObjects::FreeObjects(const QString& seen) : m_seen(seen.split(',')), m_isLoaded(true) {}

FreeObjects::~FreeObjects() = default;

std::vector<std::shared_ptr<xVisualObject>> FreeObjects::Find() {
    std::vector<std::shared_ptr<xVisualObject>> found;
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (!GetReconstructionOf(*object)) found.push_back(object);
    return found;
}

// Looks for added, removed or moved objects and, for plain meshes only, for a newer modification
// time. Names, colours and visibility don't count.
bool FreeObjects::HaveChanged() const {
    const auto now = Find();
    return now.size() != m_kept.size() || std::ranges::any_of(m_kept, [&](const Kept& kept) {
               constexpr int Numbers = 16;
               const double* const place = kept.object->GetTransform()->GetMatrix()->GetData();
               return !std::ranges::count(now, kept.object) ||
                      !std::equal(place, place + Numbers, kept.place->GetData()) ||
                      (!kept.copy && kept.object->GetMesh()->GetMTime() != kept.changed);
           });
}

void FreeObjects::Restore() {
    if (m_isLoaded) return RestoreLook();
    xDocument& document = *xDocument::GetInstance();
    // Objects kept as clones are deleted too, even if unchanged, because their clones are added
    // below.
    for (const auto& object : Find())
        if (std::ranges::none_of(m_kept, [&](const Kept& kept) { return kept.object == object && !kept.copy; }))
            document.DeleteVisualObject(object.get(), false);
    for (Kept& kept : m_kept) {
        xVisualObject& object = kept.copy ? *kept.copy : *kept.object;
        if (!kept.copy) {
            if (object.GetMesh()->GetMTime() != kept.changed)
                static_cast<xMeshLabel&>(object).ExchangeContent(kept.content);
            object.SetMatrix(kept.place);
        }
        object.SetName(kept.name);
        object.SetDisplayText(kept.text);
        object.SetColor(kept.color, false);
        // A plain mesh that was never deleted is still there and must not be added twice.
        if (document.GetVisualObjectIndex(&object) < 0)
            document.AddVisualObject(kept.copy ? kept.copy : kept.object, false);
        object.SetVisibility(kept.visible, false);
        object.SetOpacity(kept.opacity, false);
    }
    // The contents have been handed back and the clones now belong to the document, so this
    // snapshot can't serve again.
    m_kept.clear();
}

void FreeObjects::RestoreLook() const {
    // Objects missing from the list get hidden, including any that came later.
    if (m_isLoaded)
        for (const auto& object : Find())
            object->SetVisibility(m_seen.contains(QString::number(object->GetId())), false);
    for (const Kept& kept : m_kept) {
        kept.object->SetVisibility(kept.visible, false);
        kept.object->SetOpacity(kept.opacity, false);
    }
}

void FreeObjects::Show() {
    for (const auto& object : Find())
        if (!IsPicture(object->GetType())) object->SetVisibility(true, false);
}

// Covers the raw bytes of points and triangles, so the same surface with its triangles in another
// order usually gets another hash.
unsigned long long FreeObjects::HashOf(xPolyData& mesh) {
    const auto hash = [](const auto& values) {
        return ml::city_hash64({reinterpret_cast<const char*>(values.data()), values.size_bytes()});
    };
    return hash(mesh.Points()) ^ hash(mesh.Triangles());
}

// Hashes the mesh as placed, so that moving the object counts as a change although its own points
// stay the same.
unsigned long long FreeObjects::HashOf(const xVisualObject& object) {
    const xPolyDataPtr placed = MakePolyData();
    object.GetTransformedMesh(placed.get());
    return HashOf(*placed);
}
