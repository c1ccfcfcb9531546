#include "VexelView/cad/sandbox/PlanObjects.h"

#include <map>
#include <set>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelView/cad/ObjectInPlan.h"
#include "VexelView/cad/sandbox/SandboxObjects.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/PlanSources.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/window/TMainForm.h"
#include "plan/Kinds.h"

static bool HasPlan(const TMainForm& form) {
    return form.Volume() && form.Volume()->HasImages();
}

/// By the names that the user sees. Of several with one name nobody knows which one an object is a copy of.
static std::map<QString, std::vector<TObject3D*>> FindItems(const TMainForm& form) {
    std::map<QString, std::vector<TObject3D*>> items;
    for (TObject3D* const item : form.Item3DCollection->AllItems())
        if (!item->IsDeleted()) items[item->GetDisplayText()].push_back(item);
    return items;
}

/// As the plan calls it, where that tells more than the shape does. Scans of jaws tell by their shapes which one they
/// are of.
static std::optional<TCADObjectType> TypeOf(const TObject3D& item, const TMainForm& form) {
    using plan::Kind;
    const plan::KindInfo& known = plan::InfoOf(item.GetName());
    const TCADObjectType type{form.IsMaxillaOrientation() != (known.kind == Kind::OtherWaxup) ? known.upper
                                                                                              : known.lower};
    const bool byShape = known.kind == Kind::OwnJaw || known.kind == Kind::OtherJaw || type == TCADObjectType::Generic;
    return byShape ? std::nullopt : std::optional(type);
}

/// Where it lies in the patient; null when it has no surface.
static xPolyDataPtr MeshOf(const TObject3D& item, const TRawData& volume) {
    xPolyDataPtr mesh;
    if (const auto* const nerve = dynamic_cast<const TNerve*>(&item)) {
        if (nerve->GetPolyObject()) mesh = planmesh::InCad(*nerve->GetPolyObject(), volume);
    } else if (const auto* const body = dynamic_cast<const TItem3D*>(&item)) {
        mesh = planmesh::InCad(*body, volume);
    }
    if (mesh && !mesh->HasPointsPolys()) mesh.reset();
    return mesh;
}

/// Null when the item has no surface. It remembers what tells later whether the plan or the user has changed it.
static std::shared_ptr<xVisualObject> CopyOf(const TObject3D& item, const TMainForm& form) {
    constexpr TCADObjectType implantType{22}, pinType{33}, nerveType{98}, toothType{102};
    xPolyDataPtr mesh = MeshOf(item, *form.Volume());
    if (!mesh) return nullptr;
    std::optional<TCADObjectType> type;
    if (dynamic_cast<const TNerve*>(&item))
        type = nerveType;
    else if (item.GetType() == _TOOTH_OBJECT)
        type = toothType;
    else if (item.GetType() == _PIN_OBJECT)
        type = pinType;
    else if (dynamic_cast<const TImplant*>(&item))
        type = implantType;
    if (!type) type = TypeOf(item, form);
    if (!type) type = ScanImport::TypeOf(*mesh, item.GetDisplayText());
    const auto planned = FreeObjects::HashOf(*mesh);
    auto copy = ScanImport::Object({{std::move(mesh), {}, {}}, item.GetDisplayText(), {}, {}}, *type, {});
    copy->SetMeshHash(planned);
    copy->SetCadMeshHash(FreeObjects::HashOf(*copy));
    return copy;
}

/// What is made of a copy tells of whom, see xVisualObject::GetParentIds.
static void AddCopies(xDocument& document, const std::vector<std::shared_ptr<xVisualObject>>& copies) {
    ScanImport::Add(document, copies, QObject::tr("Importing Objects"));
    for (const auto& copy : copies) copy->SetParentIds({copy->GetId()});
}

int planobjects::Import(TMainForm& form, xDocument& document, const std::function<bool(const TObject3D&)>& wants) {
    if (!HasPlan(form)) return 0;
    std::set<QString> known;
    // Workflows call theirs as the plan does.
    for (const auto& object : FreeObjects::Find()) known.insert(object->GetDisplayText());
    std::vector<std::shared_ptr<xVisualObject>> objects;
    for (const TObject3D* const item : form.Item3DCollection->AllItems())
        if (!item->IsDeleted() && !known.count(item->GetDisplayText()) && (!wants || wants(*item)))
            if (auto copy = CopyOf(*item, form)) {
                if (!wants) copy->SetVisibility(item->IsVisible(), false);
                objects.push_back(std::move(copy));
            }
    AddCopies(document, objects);
    return static_cast<int>(objects.size());
}

void planobjects::Follow(TMainForm& form, xDocument& document) {
    if (!HasPlan(form)) return;
    auto items = FindItems(form);
    std::vector<xVisualObject*> old;
    std::vector<std::shared_ptr<xVisualObject>> fresh;
    for (const auto& object : FreeObjects::Find()) {
        const auto& namesakes = items[object->GetDisplayText()];
        if (!object->GetMeshHash() || namesakes.size() != 1) continue;
        const xPolyDataPtr mesh = MeshOf(*namesakes.front(), *form.Volume());
        if (!mesh || FreeObjects::HashOf(*mesh) == object->GetMeshHash() ||
            FreeObjects::HashOf(*object) != object->GetCadMeshHash())
            continue;
        old.push_back(object.get());
        fresh.push_back(CopyOf(*namesakes.front(), form));
        fresh.back()->SetColor(object->GetColor(), false);
        fresh.back()->SetOpacity(object->GetOpacity(), false);
        fresh.back()->SetVisibility(object->GetVisibility(), false);
    }
    if (old.empty()) return;
    const xUndoStep step(xDocument::GetUndoManager().get(), QObject::tr("Importing Objects"));
    document.DeleteVisualObjects(old, true);
    AddCopies(document, fresh);
}

// The way back.

/// What the plan knows of the designs and guides that went into it, so that it can tell when they are outdated.
static QString SourcesOf(const xVisualObject& made, const std::map<QString, std::vector<TObject3D*>>& items) {
    for (const int id : made.GetParentIds()) {
        const xVisualObject* const parent = xDocument::GetInstance()->GetVisualObjectById(id);
        if (!parent) continue;
        if (const xReconstructionBase* const own = GetReconstructionOf(*parent)) return PlanLink::Of(*own).sources;
        const auto found = items.find(parent->GetDisplayText());
        if (found == items.end()) continue;
        if (const auto* const surface = dynamic_cast<const TSurface*>(found->second.front());
            surface && !surface->Record.Sources.isEmpty())
            return surface->Record.Sources;
    }
    return {};
}

/// The plan has only one of some kinds, which stays what it is.
static QString KindOf(const xVisualObject& object, const TMainForm& form) {
    const plan::KindInfo& usual = plan::InfoOf(
        plan::KindOfCad(static_cast<int>(object.GetType()), object.GetMaxilla() == form.IsMaxillaOrientation()));
    return usual.marks & plan::Single ? plan::InfoOf(plan::Kind::Other).name : usual.name;
}

/// A new surface of the plan. The object gets its name.
static TSurface* Add(TMainForm& form, xVisualObject& object, xPolyData& mesh) {
    const auto items = FindItems(form);
    const QString name = object.GetDisplayText();
    QString unused = name;
    for (int i = 1; items.count(unused); ++i) unused = name + ' ' + QString::number(i);
    const QString kind = KindOf(object, form);
    const bool isOther = plan::Is(kind, plan::Kind::Other);
    TSurface* const added =
        planmesh::Add(form, mesh, isOther ? unused : kind, object.GetColor().GetQColor(), [&](TSurface& made) {
            if (!isOther) made.SetDisplayText(unused);
            made.Record.Sources = SourcesOf(object, items);
        });
    if (!added) return nullptr;
    if (added->GetDisplayText() != name) object.SetDisplayText(added->GetDisplayText());  // by which they are found
    return added;
}

/// Whether the plan was changed.
static bool Give(TMainForm& form, xVisualObject& object) {
    const auto items = FindItems(form);
    const auto namesakes = items.find(object.GetDisplayText());
    TObject3D* item = namesakes == items.end() || namesakes->second.size() != 1 ? nullptr : namesakes->second.front();
    const auto hash = FreeObjects::HashOf(object);
    const auto hashOfItem = [&] {
        const xPolyDataPtr planned = item ? MeshOf(*item, *form.Volume()) : nullptr;
        return planned ? FreeObjects::HashOf(*planned) : 0;
    };
    const auto remember = [&] {
        object.SetMeshHash(hashOfItem());
        object.SetCadMeshHash(hash);
    };
    const auto planned = hashOfItem();
    if (planned == hash) return remember(), false;  // it came there on another way
    const auto mesh = ObjectInPlan(object);
    if (!mesh) return false;
    // Implants and nerves keep their shapes, and so does what has changed in the plan meanwhile.
    auto* const surface = planned == object.GetMeshHash() ? dynamic_cast<TSurface*>(item) : nullptr;
    if (surface) {
        const PlanStep step(*surface, QObject::tr("SandBox"));
        surface->SetMesh(planmesh::InItem(**mesh, *surface->GetPolyObjectVTK(), *form.Volume()));
    } else {
        item = Add(form, object, **mesh);
    }
    if (item) remember();
    return item;
}

/// Whether objects were seen when the visit began. Other workflows hide them, too.
static OfStudy<std::map<int, bool>> seen;

void planobjects::BeginVisit(bool anew) {
    if (anew) seen->clear();
    for (const auto& object : FreeObjects::Find()) seen->try_emplace(object->GetId(), object->GetVisibility());
}

/// What the user hid or showed here is so in the plan.
static void GiveVisibility(TMainForm& form) {
    const auto items = FindItems(form);
    for (const auto& object : FreeObjects::Find()) {
        const auto before = seen->find(object->GetId());
        if (before != seen->end() && before->second == object->GetVisibility()) continue;
        if (const auto known = items.find(object->GetDisplayText()); known != items.end() && known->second.size() == 1)
            if (TObject3D* const item = known->second.front(); item->IsVisible() != object->GetVisibility())
                form.SetItemVisibility(item, object->GetVisibility());
    }
}

int planobjects::Give(TMainForm& form) {
    if (!HasPlan(form)) return 0;
    const auto objects = FreeObjects::Find();
    const auto isOffered = [&](const xVisualObject& object) {
        // Voxels have got a surface when the user asked for one.
        const auto isMadeOfIt = [&](const auto& other) {
            return other.get() != &object && std::ranges::count(other->GetParentIds(), object.GetId());
        };
        if (IsPicture(object.GetType()) || object.GetDisableSave()) return false;
        return sandboxobjects::IsMesh(object) ||
               (dynamic_cast<const xVolumeLabel*>(&object) && object.GetMesh()->HasPointsPolys() &&
                std::ranges::none_of(objects, isMadeOfIt));
    };
    int given = 0;
    for (const auto& object : objects)
        if (isOffered(*object) && FreeObjects::HashOf(*object) != object->GetCadMeshHash())
            given += ::Give(form, *object);
    GiveVisibility(form);
    if (!given) return 0;
    form.OnChangeItemCount();
    sources::MarkOutdated(*form.Item3DCollection);
    form.Item3DCollection->SetModified(true);
    form.SetIsSceneChanged();
    return given;
}
