#include "VexelCAD/tools/models/xGingivaSlotsWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double tubeRadius = 0.2;
const xColor slotColor(1, 0.45f, 0.45f), selectedColor(0.22f, 0.87f, 0.13f);

void ShowWhatCounts(xGingivaSlotsParams& params) {
    const bool with = params.Primitives.Value;
    params.SetSpacingVisible(with);
    params.SetHeightVisible(with);
    params.SetBottomRadiusVisible(with);
    params.SetTopRadiusVisible(with);
}

}  // namespace

// It starts again after each undo, which mustn't cost the redo.
xGingivaSlotsWidget::xGingivaSlotsWidget(xMeshLabel* model)
    : xWidget(false),
      m_model(model),
      m_preSets(
          "GingivaSlotPreSetDatabase", [this] { return GetValues(); },
          [this](const TGingivaSlotPreSetParams& chosen) {
              SetValues(chosen);
              ValuesChanged(QObject::tr("Pre-Set Library"));
          }) {
    m_actors.Add(m_others, slotColor);
    m_actors.Add(m_chosen, selectedColor);
    m_actors.Add(m_marginTubes, xColor(1, 0, 0));
    m_below.Add(m_bottoms, slotColor);
    m_params.SlotList.ChangedCallback = [this](int now, int) {
        dispatch([this, now] {
            if (!m_curve) m_selected = now;  // while it is drawn, it is the one that changes
            Refresh();
        });
    };
    Bind(m_params.MarginLineEdit, [this] { EditMargins(!m_params.MarginLineEdit.State); });
    Bind(m_params.AddSlot, [this] { Draw(-1); });
    Bind(m_params.AddSlotFromLibrary, [this] { PlaceFromLibrary(); });
    Bind(m_params.SaveSlotToLibrary, [this] {
        if (m_selected < 0)
            return (void)xError::ShowError(QObject::tr("Add a slot first."), QObject::tr("Slot Library Error"));
        Slot slot = m_slots[m_selected];
        vec3d middle;
        for (const vec3f& p : slot.seeds) middle += vec3d(p) / static_cast<double>(slot.seeds.size());
        for (vec3f& p : slot.seeds) p = Turned(p - vec3f(middle));
        SaveToLibrary(slot);
    });
    m_params.SlotHeight.ChangedCallback = [this](float now, float) {
        dispatch([this, now] {
            if (m_selected < 0 || m_curve) return;
            Slots lines = m_slots;
            lines[m_selected].height = now;
            const int selected = m_selected;
            Change(std::move(lines), m_params.SlotHeight.Label);
            m_selected = selected;
            Refresh();
        });
    };
    Bind(m_params.ApplyAddingSlot, [this] { Apply(); });
    Bind(m_params.RejectAddingSlot, [this] { StopDrawing(); });
    Bind(m_params.RemoveSelectedSlot, [this] {
        Slots left = m_slots;
        left.erase(left.begin() + m_selected);
        Change(std::move(left), m_params.RemoveSelectedSlot.Label);
    });
    Bind(m_params.RemoveLastSlot, [this] {
        Change({m_slots.begin(), m_slots.end() - 1}, m_params.RemoveLastSlot.Label);
    });
    Bind(m_params.RemoveAllSlots, [this] { Change({}, m_params.RemoveAllSlots.Label); });
    const auto follow = [this](auto& element) {
        element.ChangedCallback = [this, &element](auto, auto) { ValuesChanged(element.Label); };
    };
    follow(m_params.OffsetSlot);
    follow(m_params.Primitives);
    follow(m_params.Spacing);
    follow(m_params.Height);
    follow(m_params.BottomRadius);
    follow(m_params.TopRadius);
    SetValues({});
    Refresh();
}

TGingivaSlotPreSetParams xGingivaSlotsWidget::GetValues() const {
    TGingivaSlotPreSetParams values;
    values.OffsetSlot = m_params.OffsetSlot.Value;
    values.Primitives = m_params.Primitives.Value;
    values.Spacing = m_params.Spacing.Value;
    values.Height = m_params.Height.Value;
    values.BottomRadius = m_params.BottomRadius.Value;
    values.TopRadius = m_params.TopRadius.Value;
    return values;
}

void xGingivaSlotsWidget::SetValues(const TGingivaSlotPreSetParams& values) {
    m_params.SetOffsetSlotEmit(values.OffsetSlot, false);
    m_params.SetPrimitivesEmit(values.Primitives, false);
    m_params.SetSpacingEmit(values.Spacing, false);
    m_params.SetHeightEmit(values.Height, false);
    m_params.SetBottomRadiusEmit(values.BottomRadius, false);
    m_params.SetTopRadiusEmit(values.TopRadius, false);
    ShowWhatCounts(m_params);
    m_preSets.Show();
}

void xGingivaSlotsWidget::ValuesChanged(const QString& step) {
    ShowWhatCounts(m_params);
    if (KeepValues) KeepValues(GetValues(), step);
}

void xGingivaSlotsWidget::SetSlots(Slots lines) {
    m_slots = std::move(lines);
    m_selected = -1;
    m_grip.reset();
    Refresh();
}

void xGingivaSlotsWidget::SetUp(const vec3d& up) {
    m_up = normalized(up);
    Refresh();
}

vec3f xGingivaSlotsWidget::Turned(const vec3f& p) const {
    return m_up.z < 0 ? vec3f(p.x, -p.y, -p.z) : p;
}

void xGingivaSlotsWidget::PlaceFromLibrary() {
    StopDrawing();
    m_pending = TakeFromLibrary();
    m_selected = -1;
    if (m_pending)
        for (vec3f& p : m_pending->seeds) p = Turned(p);
    Refresh();
}

xGingivaSlotsWidget::Slot xGingivaSlotsWidget::PutDown(Slot slot, const vec3d& way) {
    const xPolyDataPtr surface = MakePolyData();
    m_model->GetTransformedMesh(surface.get());
    const auto tree = surface->polygon_tree();
    std::vector<vec3d> seeds;
    for (vec3f& seed : slot.seeds) {
        seed = vec3f(tree->closest(seed + vec3f(way)).point);
        seeds.emplace_back(seed);
    }
    xCurveOnSurfaceWidget curve(m_model, this);
    curve.SetControlPoints(seeds, true);
    slot.points = curve.GetPath(true);
    return slot;
}

void xGingivaSlotsWidget::SetMargins(std::vector<xMarginLine> margins) {
    EditMargins(false);
    m_margins.clear();
    for (xMarginLine& line : margins)
        if (line.IsDefined()) m_margins.push_back({std::move(line)});
    Refresh();
}

void xGingivaSlotsWidget::EditMargins(bool on) {
    constexpr std::size_t ControlPoints = 16;
    if (on) StopDrawing();
    std::vector<xMarginLine> changed;
    for (Margin& margin : m_margins) {
        if (on) {
            std::vector<vec3d> points;
            const std::size_t all = margin.line.points.size(), count = std::min(all, ControlPoints);
            for (std::size_t i = 0; i < count; ++i) points.emplace_back(margin.line.points[i * all / count]);
            margin.curve = m_parts.Own(std::make_unique<xCurveOnSurfaceWidget>(m_model, this));
            margin.curve->SetControlPoints(std::move(points), true);
            margin.curve->CurveChanged = [&margin] { margin.isChanged = true; };
            margin.isChanged = false;
            continue;
        }
        if (margin.curve && std::exchange(margin.isChanged, false)) {
            margin.line.points = margin.curve->GetPath(true);
            margin.line.seeds.clear();
            for (const vec3d& p : margin.curve->GetControlPoints()) margin.line.seeds.emplace_back(p);
            changed.push_back(margin.line);
        }
        m_parts.Remove(std::exchange(margin.curve, nullptr));
    }
    if (!on) xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    m_params.SetMarginLineEditState(on);
    Refresh();
    for (const xMarginLine& line : changed)
        if (KeepMargin) KeepMargin(line, QObject::tr("Correct Margin Line"));
}

int xGingivaSlotsWidget::Find(int x, int y, xViewWidget* view) const {
    constexpr double Reach = 1.5;
    vec3d place;
    if (!view->IsViewMode3D() || !view->Pick(x, y, {m_model->GetActor()}, place)) return -1;
    int found = -1;
    double nearest = Reach;
    for (std::size_t i = 0; i < m_slots.size(); ++i)
        for (const vec3f& p : m_slots[i].points)
            if (const double distance = length(vec3d(p) - place); distance < nearest) {
                nearest = distance;
                found = static_cast<int>(i);
            }
    return found;
}

bool xGingivaSlotsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_pending) {
        vec3d place;
        if (!view->IsViewMode3D() || !view->Pick(x, y, {m_model->GetActor()}, place)) return false;
        Slots lines = m_slots;
        lines.push_back(PutDown(*std::exchange(m_pending, std::nullopt), place));
        Change(std::move(lines), m_params.AddSlotFromLibrary.Label);
        return true;
    }
    if (m_curve || m_params.MarginLineEdit.State) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    const int slot = Find(x, y, view);
    if (slot < 0) return false;
    m_selected = slot;
    keys == TModifierKeys::Control ? Draw(slot) : Refresh();
    const vec3d depth(m_slots[slot].points.front());
    if (keys == TModifierKeys::Shift) m_grip = view->DisplayToWorld(x, y, &depth);
    m_way = {};
    return true;
}

bool xGingivaSlotsWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (vec3d place; m_pending && view->IsViewMode3D() && view->Pick(x, y, {m_model->GetActor()}, place)) {
        std::vector<vec3f> line;
        for (const vec3f& p : m_pending->seeds) line.push_back(p + vec3f(place));
        shapes::SetTube(m_chosen, line, true, tubeRadius);
        xDocument::GetDocumentState()->SceneRefresh();
        return true;
    }
    if (!m_grip) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    m_way = view->DisplayToWorld(x, y, &*m_grip) - *m_grip;
    std::vector<vec3f> moved = m_slots[m_selected].points;
    for (vec3f& p : moved) p += vec3f(m_way);
    shapes::SetTube(m_chosen, moved, true, tubeRadius);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xGingivaSlotsWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!std::exchange(m_grip, std::nullopt)) return xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    if (length(m_way) == 0) return true;
    Slots lines = m_slots;
    lines[m_selected] = PutDown(lines[m_selected], m_way);
    Change(std::move(lines), QObject::tr("Move Slot"));
    return true;
}

void xGingivaSlotsWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_actors.OnViewWidgetEvent(view, event);
    m_below.OnViewWidgetEvent(view, event);
    xWidget::OnViewWidgetEvent(view, event);
}

void xGingivaSlotsWidget::Draw(int slot) {
    if (m_params.MarginLineEdit.State) EditMargins(false);
    m_pending.reset();
    StopDrawing();
    m_selected = slot;
    m_curve = m_parts.Own(std::make_unique<xCurveOnSurfaceWidget>(m_model, this));
    if (slot >= 0) {
        std::vector<vec3d> points;
        for (const vec3f& seed : m_slots[slot].seeds) points.emplace_back(seed);
        m_curve->SetControlPoints(std::move(points), true);
    }
    Refresh();
}

void xGingivaSlotsWidget::StopDrawing() {
    if (m_curve) {
        xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
        m_parts.Remove(std::exchange(m_curve, nullptr));
    }
    Refresh();
}

void xGingivaSlotsWidget::Apply() {
    if (m_curve->GetControlPoints().size() < 3)
        return (void)xError::ShowError(QObject::tr("A slot needs at least three points."), GetLabel());
    Slot slot;
    if (m_selected >= 0) slot.height = m_slots[m_selected].height;
    for (const vec3d& p : m_curve->GetControlPoints()) slot.seeds.emplace_back(p);
    slot.points = m_curve->GetPath(true);
    Slots lines = m_slots;
    const bool isNew = m_selected < 0;
    if (isNew)
        lines.push_back(std::move(slot));
    else
        lines[m_selected] = std::move(slot);
    StopDrawing();
    Change(std::move(lines), isNew ? m_params.AddSlot.Label : GetLabel());
}

void xGingivaSlotsWidget::Change(Slots lines, const QString& step) {
    SetSlots(std::move(lines));
    if (Keep) Keep(m_slots, step);
}

void xGingivaSlotsWidget::Refresh() {
    std::vector<std::vector<vec3f>> chosen, others, margins;
    for (std::size_t i = 0; i < m_slots.size(); ++i) {
        const bool isSelected = static_cast<int>(i) == m_selected;
        if (!isSelected || !m_curve) (isSelected ? chosen : others).push_back(m_slots[i].points);
    }
    std::vector<std::vector<vec3f>> bottoms;
    for (const Slot& slot : m_slots) {
        double low = std::numeric_limits<double>::max();
        for (const vec3f& p : slot.points) low = std::min(low, dot(vec3d(p), m_up));
        auto& line = bottoms.emplace_back(slot.points);
        for (vec3f& p : line) p -= vec3f(m_up * (dot(vec3d(p), m_up) - low + slot.height));
    }
    shapes::SetTubes(m_bottoms, bottoms, true, tubeRadius / 2);
    for (const Margin& margin : m_margins)
        if (!margin.curve) margins.push_back(margin.line.points);
    shapes::SetTubes(m_chosen, chosen, true, tubeRadius);
    shapes::SetTubes(m_others, others, true, tubeRadius);
    shapes::SetTubes(m_marginTubes, margins, true, tubeRadius / 2);
    std::vector<int> numbers;
    std::vector<QString> names;
    for (std::size_t i = 0; i < m_slots.size(); ++i) {
        numbers.push_back(static_cast<int>(i));
        names.push_back(QObject::tr("Slot") + ' ' + QString::number(i + 1));
    }
    m_params.SetSlotListItems(std::move(numbers), std::move(names));
    m_params.SlotList.Selected = m_selected;
    emit m_params.NotifySlotListAllChanged();
    m_params.SetSlotListVisible(!m_slots.empty());
    m_params.SetMarginLineEditVisible(!m_margins.empty());
    m_params.SetApplyAddingSlotVisible(m_curve);
    m_params.SetRejectAddingSlotVisible(m_curve);
    m_params.SetAddSlotEnable(!m_curve);
    m_params.SetAddSlotFromLibraryVisible(static_cast<bool>(TakeFromLibrary));
    m_params.SetAddSlotFromLibraryEnable(!m_curve);
    m_params.SetSaveSlotToLibraryVisible(static_cast<bool>(SaveToLibrary));
    m_params.SetSaveSlotToLibraryEnable(!m_curve && m_selected >= 0);
    m_params.SetSlotHeightVisible(!m_curve && m_selected >= 0);
    if (m_selected >= 0) m_params.SetSlotHeightEmit(m_slots[m_selected].height, false);
    m_params.SetRemoveSelectedSlotEnable(!m_curve && m_selected >= 0);
    m_params.SetRemoveLastSlotEnable(!m_curve && !m_slots.empty());
    m_params.SetRemoveAllSlotsEnable(!m_curve && !m_slots.empty());
    SetHint(m_curve     ? QObject::tr("Click around the gum that is to come off.")
            : m_pending ? QObject::tr("Click where the slot goes.")
                        : QString());
    xDocument::GetDocumentState()->SceneRepaint();  // curves come and go
}
