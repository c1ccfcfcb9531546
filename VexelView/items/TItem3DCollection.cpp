/*
 * Makes, replaces and deletes the items of a plan and switches the tools that work on them. A new
 * item joins the collection first and gets its data afterwards. Deleting runs the other way: the
 * main implant and the conflict pairs, which are plain pointers, and the active tool let go of an
 * item before the base class removes it. The main implant, or else the jaw, gives the direction in
 * which implants are placed on a point and against which angles are measured.
 */
#include "VexelView/items/TItem3DCollection.h"

#include <QFileInfo>

#include "VexelView/core/TRawData.h"
#include "VexelView/items/xInfoOverlayManager.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"
#include "foundation/settings/xIni.h"

using namespace views;

TItem3DCollection::TItem3DCollection(ViewHost& host)
    : TObject3DCollection(host), m_views(host), m_overlay(std::make_unique<xInfoOverlayManager>(host, *this)) {
    for (const TObjectType type : {_IMPLANT_OBJECT, _TOOTH_OBJECT, _STL_OBJECT, _TEETH_MODEL_OBJECT, _PROSTHESIS_OBJECT,
                                   _REFERENCE_PLANE_OBJECT}) {
        // The type is captured by value, as the factories outlive the loop. An implant type with
        // the STL subtype becomes a TSurface, so the type alone doesn't prove that an item is a
        // TImplant.
        RegisterObject(type, [type](PlannerHost& owner, TObjectType subType) -> std::unique_ptr<TObject3D> {
            if (type == _IMPLANT_OBJECT && subType != _STL_OBJECT) return std::make_unique<TImplant>(owner);
            return std::make_unique<TSurface>(owner);
        });
    }
    RegisterObject(_PIN_OBJECT, [](PlannerHost& owner, TObjectType) { return std::make_unique<TPin>(owner); });
    RegisterObject(_NERVE_OBJECT, [](PlannerHost& owner, TObjectType) { return std::make_unique<TNerve>(owner); });
    RegisterObject(_TOOTH_MARKER_OBJECT,
                   [](PlannerHost& owner, TObjectType) { return std::make_unique<TToothMarker>(owner); });
}

TItem3DCollection::~TItem3DCollection() = default;

void TItem3DCollection::SetInteractive3DToolMode(int mode) {
    m_overlay->setMode(mode);
}

template <class T>
T* TItem3DCollection::Append(const char* name, int& counter, bool startDraw) {
    DeleteInvalidObjects();
    auto* const added = static_cast<T*>(AddObject(std::make_unique<T>(Host())));
    // The first item has the bare name, later ones a number: Implant, Implant1, Implant2. Deleting
    // an item doesn't lower the counter, so it frees no number.
    added->SetName(counter > 0 ? name + QString::number(counter) : name);
    ++counter;
    if (startDraw) {
        added->StartDraw();
        SelectItem(added);
    }
    added->LayoutChanged();
    return added;
}

// New items.

TImplant* TItem3DCollection::AddImplant(const TImplantInfo& info, const PartInfos& parts) {
    auto* const implant = Append<TImplant>("Implant", m_implants);
    implant->SetImplantInfo(info);
    for (const auto& [type, part] : parts) implant->SetPartInfo(type, part);
    return implant;
}

void TItem3DCollection::UpdateImplantInfo(TImplant& implant, const TImplantInfo& info, const PartInfos& parts) {
    const double connector = implant.GetImplantInfo().connectorHeight;
    if (m_main == &implant) m_main = nullptr;
    for (const TObjectType type : {_ABUTMENT_OBJECT, _IMPLANT_ANALOG_OBJECT, _PRIMARY_SCAN_ABUTMENT_OBJECT,
                                   _SECONDARY_SCAN_ABUTMENT_OBJECT, _SECONDARY_ABUTMENT_OBJECT}) {
        const auto part = parts.find(type);
        // A part that the new entry lacks is set to an empty one, or the old implant's part would
        // stay.
        implant.SetPartInfo(type, part == parts.end() ? TAbutmentInfo{} : part->second);
    }
    implant.SetImplantInfo(info);
    // The old height was read before SetImplantInfo replaced it. Going from 3 to 2 moves the
    // implant by +1 along its axis, from 2 to 3 by -1.
    implant.MoveDelta(implant.Pose().Axis, connector - info.connectorHeight);
    implant.EndDraw();
}

TImplant* TItem3DCollection::AddImplantAtPoint(const VolumePoint& platform) {
    auto* const implant = Append<TImplant>("Implant", m_implants);
    implant->CreateImplantAt3DPoint(platform, GetMainImplantDirection());
    return implant;
}

TSurface* TItem3DCollection::AddSurface(const QString& name, ItemMeshPtr mesh, const ItemPose& pose) {
    DeleteInvalidObjects();
    auto* const surface = static_cast<TSurface*>(AddObject(std::make_unique<TSurface>(Host())));
    surface->SetName(name);
    surface->SetMesh(std::move(mesh));
    surface->InitVtkHandle(pose.Position, pose.Axis, pose.Up);
    surface->LayoutChanged();
    return surface;
}

TPin* TItem3DCollection::AddPin(const TPinInfo& info, bool startDraw) {
    TPin* const pin = Append<TPin>("Pin", m_pins, startDraw);
    pin->SetPinInfo(info);
    return pin;
}

TPin* TItem3DCollection::UpdatePinInfo(TPin* pin, const TPinInfo& info) {
    // The pose is copied because the old pin is deleted next; from then on only the returned
    // pointer counts. Without a pin the new one gets a default pose. It also takes a new number:
    // after Pin, Pin1 and Pin2 the replacement is Pin3.
    const ItemPose pose = pin ? pin->Pose() : ItemPose{};
    if (pin) DeleteItem(pin, true);
    TPin* const fresh = AddPin(info);
    WriteStringSetting("PinLibraryLastSelected", "PinModel", QString::fromStdString(info.manufacturer));
    WriteStringSetting("PinLibraryLastSelected", "PinSize", QString::fromStdString(info.model));
    fresh->InitVtkHandle(pose.Position, pose.Axis, pose.Up);
    fresh->EndDraw();
    return fresh;
}

TNerve* TItem3DCollection::AddNerve() {
    return Append<TNerve>("Nerve", m_nerves);
}

TNerve* TItem3DCollection::GetCurrentNerve() const {
    return dynamic_cast<TNerve*>(CurrentItem());
}

TNerve* TItem3DCollection::DetectCurrentNerve() const {
    auto* const right = static_cast<TNerve*>(GetObject3DSubtype(_NERVE_OBJECT, _RIGHT_NERVE_OBJECT));
    auto* const left = static_cast<TNerve*>(GetObject3DSubtype(_NERVE_OBJECT, _LEFT_NERVE_OBJECT));
    // With both present the right one wins while it is enabled, else the left one, even if that is
    // disabled too. Null comes back only when neither exists.
    return !left || (right && right->IsEnabled()) ? right : left;
}

TToothMarker* TItem3DCollection::GetToothMarker(const QString& tooth) const {
    return static_cast<TToothMarker*>(FindItem(tooth, _TOOTH_MARKER_OBJECT));
}

TToothMarker* TItem3DCollection::AddToothMarker(const VolumePoint& position, const QString& tooth) {
    TToothMarker* marker = GetToothMarker(tooth);
    if (!marker) marker = static_cast<TToothMarker*>(AddObject(_TOOTH_MARKER_OBJECT));
    marker->SetPositionAndText(position, tooth);
    marker->LayoutChanged();
    return marker;
}

// Modes.

void TItem3DCollection::SetMode(int mode) {
    TObject3DCollection::SetMode(mode);
    TObject3D* target = nullptr;
    TActiveTool tool = TActiveTool::None;
    // Without a current nerve the target stays null, so the mode is set but no tool starts. The
    // same holds for DrawCPR when no curve is found.
    if (mode == DrawNerve && GetCurrentNerve()) {
        target = GetCurrentNerve(), tool = TActiveTool::Nerve;
        target->SetEnabled(true);
        target->StartDraw();
    } else if (mode == DrawCPR) {
        target = FindCurrentCPR(*this), tool = TActiveTool::Curve;
    }
    m_views.Tools.SetTool(TActiveTool::None);
    if (mode == MarkTeeth) m_views.Tools.SetTool(TActiveTool::Teeth, this);
    if (target) m_views.Tools.SetTool(tool, target);
}

void TItem3DCollection::ClearMode() {
    DeSelectAll(true);
    DeleteInvalidObjects();
    TObject3DCollection::ClearMode();
}

bool TItem3DCollection::DeleteItemIndex(int index, bool force) {
    const TObject3D* const item = index >= 0 && index < GetItemCount() ? GetItem(index) : nullptr;
    if (item == m_main) m_main = nullptr;
    // The pairs hold addresses. Left in, they could match a later item that is allocated at the
    // same place, whose conflict would then pass as reported.
    for (Conflicts* const known : {&m_reported, &m_shown})
        std::erase_if(*known, [&](const auto& pair) { return pair.first == item || pair.second == item; });
    // Decided before the deletion, while the item can still be asked.
    const bool body = item && item->GetType() != _TOOTH_MARKER_OBJECT &&
                      (dynamic_cast<const TItem3D*>(item) || dynamic_cast<const TNerve*>(item));
    // Tools hold items; the usual one comes back for those that stay.
    TActiveTool tool = m_views.Tools.GetTool();
    if (tool == TActiveTool::Matching) tool = TActiveTool::ImplantPinSelection;
    m_views.Tools.SetTool(TActiveTool::None);
    const bool deleted = TObject3DCollection::DeleteItemIndex(index, force);
    // Only tools that are given the whole collection come back; a nerve or curve tool is bound to
    // one item, which may be the one just deleted.
    if (tool == TActiveTool::ImplantPinSelection || tool == TActiveTool::Teeth) m_views.Tools.SetTool(tool, this);
    if (deleted && body) CheckForImplantCollisions(nullptr, false);
    return deleted;
}

// Moving several at once.

void TItem3DCollection::AddToSelection(TItem3D& item) {
    m_together.insert(&item);
    m_views.Tools.SetTool(TActiveTool::Matching, this);
    Host().SetIsSceneChanged();
    Host().Draw();
}

void TItem3DCollection::RemoveFromSelection(const TItem3D& item) {
    m_together.erase(&item);
    if (m_together.empty()) Host().OnItemSelect(nullptr, true);
    Host().SetIsSceneChanged();
    Host().Draw();
}

QList<TObject3D*> TItem3DCollection::GetTogether() const {
    // Walking all items instead of the set gives the collection's order and pointers that aren't
    // const, and skips what is marked deleted or no longer in the collection.
    QList<TObject3D*> items = AllItems();
    items.erase(std::remove_if(items.begin(), items.end(),
                               [this](const TObject3D* item) { return item->IsDeleted() || !IsInSelection(item); }),
                items.end());
    return items;
}

// Directions.

VolumeVector TItem3DCollection::GetMainImplantDirection() const {
    if (m_main) return m_main->GetProstheticAxis();
    const TCPRCurve* const curve = FindCurrentCPR(*this);
    return {{0, 0, curve && curve->GetMaxilla_0_Mandibla() == 1 ? -1. : 1.}};
}

void TItem3DCollection::SetMainImplantDirection(TImplant* implant) {
    // The old mark comes off before the new one is set, so naming the same implant again leaves it
    // marked. Null returns to the jaw's direction.
    if (m_main) m_main->SetAsMainImplant(false);
    m_main = implant;
    if (m_main) m_main->SetAsMainImplant(true);
    CheckForImplantCollisions();
    Host().Draw();
}

double TItem3DCollection::GetMainImplantAngleDiff(const TImplant& implant) const {
    // The sign is dropped, so axes 170 degrees apart count as 10 apart. Rounding can lift the
    // product just above 1, where acos gives NaN; hence the min below.
    const double along = std::abs(Dot(Unit(GetMainImplantDirection()), Unit(implant.GetProstheticAxis())));
    return std::acos(std::min(1., along));
}

int TItem3DCollection::GetClosestImplant(const VolumePoint& point, VolumePoint& origin, VolumeVector& up) const {
    const TPin* nearest = nullptr;
    // Implants are found here too, as TImplant is a TPin; the type tells them apart at the end. At
    // equal distances the first one found stays. When 0 is returned, origin and up are untouched.
    for (const TPin* const pin : Live<TPin>()) {
        if (!pin->IsSelected() || !pin->IsValid() || !pin->IsVisible()) continue;
        if (!nearest || Length(pin->GetOrigin() - point) < Length(nearest->GetOrigin() - point)) nearest = pin;
    }
    if (!nearest) return 0;
    origin = nearest->GetOrigin();
    // The axis is turned so that its z is never positive: (0, 0, 1) becomes (0, 0, -1), while one
    // with z at -0.5 or 0 stays.
    up = nearest->Pose().Axis.v[2] > 0 ? -nearest->Pose().Axis : nearest->Pose().Axis;
    return nearest->GetType() == _PIN_OBJECT ? 2 : 1;
}
