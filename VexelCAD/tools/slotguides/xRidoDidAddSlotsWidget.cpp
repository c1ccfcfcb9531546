/*
 * Handles the slots of a guide in the space view: choosing them, moving or reshaping one, drawing
 * the outline of a new one and placing a ready one on bodies. Its owner hands in the bodies with
 * SetSlots and does the real changes in answer to callbacks such as Drawn, PutDown, Shaped and
 * Moved. Work switches between the modes and Draw and PlaceSlot first fall back to Select, so that
 * handles, polygon and placing do not compete for the mouse. Several callbacks are put off with
 * dispatch, because the answer may remove the part that is still reporting.
 */
#include "VexelCAD/tools/slotguides/xRidoDidAddSlotsWidget.h"

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/cutting/xMeshCutByAreaWidget.h"
#include "VexelCAD/tools/slotguides/SlotShape.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

static constexpr TCADObjectType slotType{175}, selectedType{15}, otherType{56};

xRidoDidAddSlotsWidget::xRidoDidAddSlotsWidget(xMeshLabel*) : PlacingTool(slotType, {}) {
    for (const auto& [button, icon] : {std::pair(&m_params.AddSlot, "ik_add"),
                                       {&m_params.AddSlotFromLibrary, "ik_addFromLibrary"},
                                       {&m_params.SaveSlotToLibrary, "ik_saveToLibrary"},
                                       {&m_params.RemoveLastSlot, "ik_removeLast"},
                                       {&m_params.RemoveSelectedSlot, "ik_removeSelected"},
                                       {&m_params.RemoveAllSlots, "ik_removeAll"}}) {
        button->IconPath = icon;
        button->IconOnly = true;
    }
    m_params.Help.BottomBorder = true;
    Bind(m_params.AddSlot, [this] { Draw(true); });
    Bind(m_params.RejectAddingSlot, [this] { Draw(false); });
    Bind(m_params.ApplyAddingSlot, [this] {
        // Copied before Draw(false), which destroys the polygon.
        const std::vector<vec3d> outline = m_polygon->GetPoints();
        const vec3d up = m_polygon->GetPlaneNormal();
        Draw(false);
        if (Drawn) Drawn(outline, up);
    });
    Fit = [this](const vec3d& picked) { return Lie(picked); };
    if (const auto& input = xDocument::GetInputMode()) input->xUndoManagerEventSource::Register(this);
    // Both registrations are undone in the destructor, as the sources would otherwise call a tool
    // that is gone.
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    ShowButtons();
}

xRidoDidAddSlotsWidget::~xRidoDidAddSlotsWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    if (const auto& input = xDocument::GetInputMode()) input->xUndoManagerEventSource::Unregister(this);
}

void xRidoDidAddSlotsWidget::SetOnlyEdits() {
    m_onlyEdits = true;
    ShowButtons();
}

void xRidoDidAddSlotsWidget::Release() {
    // The map holds plain pointers to bodies that belong to others, so letting go of them means
    // forgetting the shape and the handles too.
    m_slots.clear();
    m_parts.Remove(std::exchange(m_shape, nullptr));
    SetStanding({});
}

void xRidoDidAddSlotsWidget::SetSlots(const std::map<int, xMeshLabel*>& all, int selected) {
    // The mode survives a refresh only if the same slot stays selected and still exists. After a
    // reshape the user can go on dragging, while another selection begins in Select.
    const bool isSame = selected == m_selected && all.count(selected);
    m_slots = all;
    m_selected = selected;
    for (const auto& [number, body] : all)
        body->SetColor(xColor::Palette(number == selected ? selectedType : otherType), false);
    Work(selected, isSame ? m_mode : Mode::Select);
}

void xRidoDidAddSlotsWidget::Work(int slot, Mode mode) {
    const auto body = m_slots.find(slot);
    // An unknown number falls back to Select. The two branches below may therefore use body
    // without asking again.
    m_mode = body == m_slots.end() ? Mode::Select : mode;
    // The pointer is cleared while the part is handed over for removal, so it never outlasts the
    // shape.
    m_parts.Remove(std::exchange(m_shape, nullptr));
    SetStanding({});
    if (m_mode == Mode::Move) SetStanding({{body->second}});
    if (m_mode == Mode::Shape) {
        xPolyDataPtr there = MakePolyData();
        body->second->GetTransformedMesh(there.get());
        // A body that cannot be read as a prism gets no handles, though the mode stays Shape.
        if (auto prism = SlotPrism::Of(*there)) {
            m_shape = m_parts.Own(std::make_unique<SlotShape>(std::move(*prism)));
            m_shape->Shaped = [this, slot](const SlotPrism& shape) {
                // Put off because a listener that calls SetSlots ends up in Work, which removes
                // the SlotShape that is still in its own release. Number and shape are copied for
                // that reason.
                dispatch([this, slot, shape] {
                    if (Shaped) Shaped(slot, shape);
                });
            };
        }
    }
    ShowButtons();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xRidoDidAddSlotsWidget::Draw(bool on) {
    EndPlacing();
    Work(m_selected, Mode::Select);
    // An outline begun earlier goes first, so drawing again starts from nothing.
    m_parts.Remove(std::exchange(m_polygon, nullptr));
    if (on) {
        m_polygon = m_parts.Own(std::make_unique<PolygonOnView>());
        m_polygon->Changed = [this] { m_params.SetApplyAddingSlotEnable(m_polygon->GetPoints().size() > 2); };
    }
    // Stays off until the polygon reports a third point.
    m_params.SetApplyAddingSlotEnable(false);
    ShowButtons();
    xDocument::GetDocumentState()->SceneRepaint();
}

/// Upright on what the viewer sees of the bodies there, and else as he looks at it.
ml::frame xRidoDidAddSlotsWidget::Lie(const vec3d& place) const {
    // Sums the normals of the facets that face the viewer and whose centre lies within reach of
    // the place. They are not brought to length one, so a large triangle counts for more than a
    // small one.
    vec3d up;
    for (const Facet& facet : m_ground)
        if (dot(facet.normal, m_view.z) > 0 && length2(facet.place - place) < m_reach * m_reach) up += facet.normal;
    // With no such facet near, the slot looks straight at the viewer.
    up = length2(up) > 0 ? normalized(up) : m_view.z;
    // Keeps the slot's y as close to the screen's up as its tilt allows. If up equals the view's
    // z, the frame is just that of the view. If up runs along the view's y, the product vanishes
    // and the view's x is taken.
    const vec3d aside = cross(m_view.y, up);
    const vec3d x = length2(aside) > 1e-6 ? normalized(aside) : m_view.x;
    return {place, x, cross(up, x), up};
}

void xRidoDidAddSlotsWidget::PlaceSlot(const SlotPrism& slot, const std::vector<xMeshLabel*>& bodies) {
    Work(m_selected, Mode::Select);
    std::vector<vtkActor*> actors;
    m_ground.clear();
    for (const xMeshLabel* const body : bodies) {
        actors.push_back(body->GetActor());
        const xPolyDataPtr there = MakePolyData();
        body->GetTransformedMesh(there.get());
        // The facets are gathered once in world coordinates, so that Lie can run for each place
        // without going back to the meshes. The product of two edges has twice the triangle's area
        // as its length, which gives Lie its weights.
        const auto points = there->Points();
        for (const auto& [a, b, c] : there->Triangles())
            m_ground.push_back({vec3d(points[a] + points[b] + points[c]) / 3.,
                                vec3d(cross(points[b] - points[a], points[c] - points[a]))});
    }
    m_reach = 0;
    // The farthest top corner from the slot's own z axis sets how much ground counts: a corner at
    // (3, 4) gives 5. The slot must thus come in its own coordinates, upright along z.
    for (const vec3d& corner : slot.GetTop()) m_reach = std::max(m_reach, std::hypot(corner.x, corner.y));
    Place({std::shared_ptr<xPolyData>(slot.MakeBody())}, actors, {0, 0, 1});
    Placed = [this, slot](const ml::frame& place) {
        // The slot is put into its place at once, and only the report waits.
        dispatch([this, there = slot.PutInto(place)] {
            if (PutDown) PutDown(there);
        });
    };
    SetHint(QObject::tr("Click where the slot goes."));
}

// Gives the number of the visible slot under the mouse, or 0 for none, so 0 cannot serve as a
// slot's number. Outside the space view nothing is hit.
int xRidoDidAddSlotsWidget::Find(int x, int y, const xViewWidget* view) const {
    std::vector<vtkActor*> actors;
    for (const auto& [number, body] : m_slots)
        if (body->GetVisibility()) actors.push_back(body->GetActor());
    vec3d place;
    const vtkActor* const hit = actors.empty() || !view->IsViewMode3D() ? nullptr : view->Pick(x, y, actors, place);
    for (const auto& [number, body] : m_slots)
        if (hit && body->GetActor() == hit) return number;
    return 0;
}

bool xRidoDidAddSlotsWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (IsPlacing() && view->IsViewMode3D()) {
        // The axes must be ready before the base class runs, since its placing asks Lie through
        // Fit. The two products make them square to each other even if the camera's up is not
        // square to its normal.
        m_view.z = normalized(vec3d(view->GetCamera()->GetViewPlaneNormal()));
        m_view.x = normalized(cross(vec3d(view->GetCamera()->GetViewUp()), m_view.z));
        m_view.y = cross(m_view.z, m_view.x);
    }
    return PlacingTool::OnMouseMove(x, y, lastX, lastY, keys, view);
}

bool xRidoDidAddSlotsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // While a slot is placed or an outline drawn, clicks do not choose slots.
    if (IsPlacing() || m_polygon) return PlacingTool::OnMouseLeftBeginDrag(x, y, keys, view);
    const int slot = Find(x, y, view);
    const Mode wanted = keys == TModifierKeys::Shift     ? Mode::Move
                        : keys == TModifierKeys::Control ? Mode::Shape
                                                         : Mode::Select;
    if (slot && wanted != Mode::Select) {
        // Settled before Selected is called, as its listener may change the selection and the mode
        // through SetSlots. A second click with the same key on the same slot goes back to Select.
        const bool isOn = slot == m_selected && m_mode == wanted;
        if (slot != m_selected && Selected) Selected(slot);
        // Comes after Selected, because a SetSlots with a new selection would reset the mode to
        // Select.
        Work(slot, isOn ? Mode::Select : wanted);
        return true;
    }
    // The handles of the present slot get a plain press before the bodies do, so grabbing one does
    // not choose the slot behind it.
    if (PlacingTool::OnMouseLeftBeginDrag(x, y, keys, view)) return true;
    if (!slot || keys != TModifierKeys::None) return false;
    if (slot != m_selected && Selected) Selected(slot);
    return true;
}

bool xRidoDidAddSlotsWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const bool used = PlacingTool::OnMouseLeftEndDrag(x, y, keys, view);
    // Told once at the end of a drag in Move and not on the way.
    if (used && m_mode == Mode::Move && Moved) Moved();
    return used;
}

void xRidoDidAddSlotsWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject* object,
                                                     TVisualObjectProperty property) {
    const auto own = m_slots.find(m_selected);
    // Only hiding the selected slot while it is moved or shaped matters, since its handles would
    // be left standing alone.
    if (property != TVisualObjectProperty::Visibility || m_mode == Mode::Select || own == m_slots.end() ||
        own->second != object || object->GetVisibility())
        return;
    dispatch([this, slot = m_selected] {
        // Another slot may have been chosen before this runs, and its mode must not be lost.
        if (slot == m_selected) Work(slot, Mode::Select);
    });
}

void xRidoDidAddSlotsWidget::OnUndoManagerChange(IxUndoManagerEvent*, TUndoManager) {
    // Several undo events in a row lead to one report, as the first one has already asked for it.
    if (std::exchange(m_waiting, true)) return;
    dispatch([this] {
        // Cleared before the report, so a change made by the listener can ask for another.
        m_waiting = false;
        if (Moved) Moved();
    });
}

void xRidoDidAddSlotsWidget::ShowButtons() {
    // Drawing an outline hides the other controls, and a tool that only edits never shows those
    // that add or remove. The value any says whether the selected number is among the slots, which
    // makes the at() below sure to find it.
    const bool drawing = m_polygon, idle = !drawing, adds = idle && !m_onlyEdits, any = m_slots.count(m_selected) > 0;
    m_params.SetApplyAddingSlotVisible(drawing);
    m_params.SetRejectAddingSlotVisible(drawing);
    m_params.SetAddSlotVisible(adds);
    m_params.SetAddSlotFromLibraryVisible(adds);
    m_params.SetSaveSlotToLibraryVisible(adds);
    m_params.SetRemoveLastSlotVisible(adds);
    m_params.SetRemoveSelectedSlotVisible(adds);
    m_params.SetRemoveAllSlotsVisible(adds);
    m_params.SetOffsetSlotVisible(idle);
    m_params.SetSlotHeightVisible(idle);
    m_params.SetHelpVisible(idle);
    m_params.SetSlotGlobalMovementsVisible(idle);
    m_params.SetSlotLocalMovementsVisible(idle);
    m_params.SetSaveSlotToLibraryEnable(any);
    m_params.SetRemoveLastSlotEnable(any);
    m_params.SetRemoveSelectedSlotEnable(any);
    m_params.SetRemoveAllSlotsEnable(any);
    SetHint(drawing ? QObject::tr("Click corners around the slot. The right button takes back the last one.")
                    : QString());
    if (!any) return;
    xPolyDataPtr there = MakePolyData();
    m_slots.at(m_selected)->GetTransformedMesh(there.get());
    const auto slot = SlotPrism::Of(*there);
    if (!slot) return;
    const auto height = static_cast<float>(slot->GetHeight());
    // The limits widen to take in the measured height but are not narrowed here: with a maximum of
    // 10, a height of 12.3 raises it to 13.
    m_params.SlotHeight.Min = std::min(m_params.SlotHeight.Min, height);
    m_params.SlotHeight.Max = std::max(m_params.SlotHeight.Max, std::ceil(height));
    // Written straight into the field with its limits, then told to the panel in one signal.
    m_params.SlotHeight.Value = height;
    emit m_params.NotifySlotHeightAllChanged();
}
