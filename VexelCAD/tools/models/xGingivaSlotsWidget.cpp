/*
 * Edits slots, closed curves on a model with a bottom line below each, and corrects margin lines.
 * Drawing, placing from the library and margin editing are modes, told by m_curve, m_pending and
 * the margin state. Edits of slots end in Change, which stores the list and hands it to Keep.
 * Selection and held points are indices that SetSlots resets, so whoever wants to keep them sets
 * them again after Change. Refresh rebuilds tubes, list and buttons from these members.
 */
#include "VexelCAD/tools/models/xGingivaSlotsWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/DisplayDistance.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/xError.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double tubeRadius = 0.2, pointRadius = 0.35;
const xColor slotColor(1, 0.45f, 0.45f), selectedColor(0.22f, 0.87f, 0.13f);

void ShowWhatCounts(xGingivaSlotsParams& params) {
    const bool with = params.Primitives.Value;
    params.SetSpacingVisible(with);
    params.SetHeightVisible(with);
    params.SetBottomRadiusVisible(with);
    params.SetTopRadiusVisible(with);
}

/// A line that was drawn anew leaves the bottom as it was led aside before.
std::vector<vec3f> KeepMoves(const xGingivaSlotsWidget::Slot& before, const std::vector<vec3f>& seeds) {
    // One move for each point of the old curve, or none at all if the bottom was never led aside.
    const std::vector<vec3f> moves = SpreadMoves(before.points, before.seeds, before.below);
    std::vector<vec3f> kept;
    if (moves.empty()) return kept;
    for (const vec3f& seed : seeds) {
        // The new seeds needn't match the old ones in number or order, so each takes the move of
        // the old curve point nearest to it. A seed closest to old point 7 gets moves[7].
        const auto nearest =
            std::ranges::min_element(before.points, {}, [&](const vec3f& p) { return ml::length(p - seed); });
        kept.push_back(moves[nearest - before.points.begin()]);
    }
    return kept;
}

}  // namespace

// It starts again after each undo, which mustn't cost the redo.
xGingivaSlotsWidget::xGingivaSlotsWidget(xMeshLabel* model)
    : xWidget(false),
      m_model(model),
      m_preSets(
          "GingivaSlotPreSetDatabase", [this] { return GetValues(); },
          [this](const TGingivaSlotPreSetParams& chosen) {
              // The values have to be in the controls first, since ValuesChanged reads them back
              // from there. The whole preset thus goes out as one step.
              SetValues(chosen);
              ValuesChanged(QObject::tr("Pre-Set Library"));
          }) {
    m_actors.Add(m_others, slotColor);
    m_actors.Add(m_selectedTube, selectedColor);
    m_actors.Add(m_marginTubes, xColor(1, 0, 0));
    m_below.Add(m_bottoms, slotColor);
    m_below.Add(m_bottomPoints, slotColor);
    m_below.Add(m_chosenPoints, xColor(1, 0, 0));
    m_params.SlotList.ChangedCallback = [this](int now, int) {
        // Refresh fills this same list anew, so the work goes through dispatch instead of running
        // directly in the list's callback. While a curve is drawn, Refresh puts the list back to
        // the slot that Apply will replace.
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
        // Works on a copy. The seeds are put around their mean, so (0, 0, 0), (3, 0, 0) and (0, 3,
        // 0) become (-1, -1, 0), (2, -1, 0) and (-1, 2, 0), before Turned. The moves in below are
        // ways, not places, so they are turned but not shifted. The curve points stay as they
        // were, because PutDown makes them anew.
        Slot slot = m_slots[m_selected];
        vec3d middle;
        for (const vec3f& p : slot.seeds) middle += vec3d(p) / static_cast<double>(slot.seeds.size());
        for (vec3f& p : slot.seeds) p = Turned(p - vec3f(middle));
        for (vec3f& way : slot.below) way = Turned(way);
        SaveToLibrary(slot);
    });
    m_params.SlotHeight.ChangedCallback = [this](float now, float) {
        dispatch([this, now] {
            if (m_selected < 0 || m_curve) return;
            Slots lines = m_slots;
            lines[m_selected].height = now;
            // Change clears the selection, which would hide the height control after the first
            // step. The index still holds, as the list keeps its length and order.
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
        // Relies on Refresh, which enables this button only with a selected slot and no curve.
        // Without a selection the index would be -1.
        left.erase(left.begin() + m_selected);
        Change(std::move(left), m_params.RemoveSelectedSlot.Label);
    });
    Bind(m_params.RemoveLastSlot, [this] {
        // Needs at least one slot, for which Refresh enables the button.
        Change({m_slots.begin(), m_slots.end() - 1}, m_params.RemoveLastSlot.Label);
    });
    Bind(m_params.RemoveAllSlots, [this] { Change({}, m_params.RemoveAllSlots.Label); });
    const auto follow = [this](auto& element) {
        // The elements are members of m_params, so the captured reference outlives this
        // constructor. The label names the step that KeepValues gets.
        element.ChangedCallback = [this, &element](auto, auto) { ValuesChanged(element.Label); };
    };
    follow(m_params.OffsetSlot);
    follow(m_params.Primitives);
    follow(m_params.Spacing);
    follow(m_params.Height);
    follow(m_params.BottomRadius);
    follow(m_params.TopRadius);
    m_params.SetFlatBaseVisible(false);
    SetValues({});
    Refresh();
}

// Also opens the offset to negative values: a maximum of 3 gives a range from -3 to 3. Min is
// written directly, so the signal is sent by hand for the control to take it up.
void xGingivaSlotsWidget::SplitBodies() {
    m_params.SetFlatBaseVisible(true);
    m_params.OffsetSlot.Min = -m_params.OffsetSlot.Max;
    emit m_params.NotifyOffsetSlotAllChanged();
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

// For values that come from outside: KeepValues isn't called here, so taking them over makes no
// new step.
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
    // These refer to the old list by index, and could point at another slot or past the end of the
    // new one.
    m_selected = m_held = -1;
    m_chosen.clear();
    m_grip.reset();
    Refresh();
}

void xGingivaSlotsWidget::SetUp(const vec3d& up) {
    // FloorOf and Drop use dot products with m_up as heights, which holds only for a unit vector.
    m_up = normalized(up);
    Refresh();
}

// For models whose up leads down in the world, this is half a turn about the x axis: (1, 2, 3)
// becomes (1, -2, -3). Done twice it gives the start again, so saving and taking from the library
// can share it. It turns and doesn't mirror.
vec3f xGingivaSlotsWidget::Turned(const vec3f& p) const {
    return m_up.z < 0 ? vec3f(p.x, -p.y, -p.z) : p;
}

// Nothing is added yet: the slot waits in m_pending, around the world's origin, until a click on
// the model. Without a selection the selected tube is free to show it at the mouse. If the library
// gives nothing, no mode is entered.
void xGingivaSlotsWidget::PlaceFromLibrary() {
    StopDrawing();
    m_pending = TakeFromLibrary();
    m_selected = -1;
    if (m_pending)
        for (auto* const all : {&m_pending->seeds, &m_pending->below})
            for (vec3f& p : *all) p = Turned(p);
    Refresh();
}

// Shifts the seeds by `way`, puts each on the nearest place of the model's surface and lays a new
// closed curve through them. Height and bottom moves stay. A slot from the library has its seeds
// around the origin, so there `way` is the clicked place itself.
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
    // Has to come first: the curves' callbacks refer to elements of m_margins, which are about to
    // go. Corrections made so far are handed on as well.
    EditMargins(false);
    m_margins.clear();
    for (xMarginLine& line : margins)
        if (line.IsDefined()) m_margins.push_back({std::move(line)});
    Refresh();
}

// Turning it on gives each margin a curve to edit; turning it off takes over the changed ones and
// removes the curves. The off path doesn't call StopDrawing, so Draw can use it without going
// round in circles.
void xGingivaSlotsWidget::EditMargins(bool on) {
    constexpr std::size_t ControlPoints = 16;
    if (on) StopDrawing();
    std::vector<xMarginLine> changed;
    for (Margin& margin : m_margins) {
        if (on) {
            std::vector<vec3d> points;
            const std::size_t all = margin.line.points.size(), count = std::min(all, ControlPoints);
            // Spreads the control points evenly by index: of 100 points it takes 0, 6, 12, 18 and
            // so on up to 93. A line with fewer than 16 points gives them all.
            for (std::size_t i = 0; i < count; ++i) points.emplace_back(margin.line.points[i * all / count]);
            margin.curve = m_parts.Own(std::make_unique<xCurveOnSurfaceWidget>(m_model, this));
            margin.curve->SetControlPoints(std::move(points), true);
            // Set after the control points, so that filling the curve doesn't count as a
            // correction.
            margin.curve->CurveChanged = [&margin] { margin.isChanged = true; };
            margin.isChanged = false;
            continue;
        }
        // A margin that wasn't touched keeps its own points. Taking the path here would replace
        // them by a curve through at most 16 of them.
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
    // Comes last and runs over copies, so KeepMargin may lead to SetMargins, which replaces
    // m_margins.
    for (const xMarginLine& line : changed)
        if (KeepMargin) KeepMargin(line, QObject::tr("Correct Margin Line"));
}

// One point for each seed of the selected slot, dropped to the floor and led aside by its move.
// `below` may be shorter than the seeds, and the rest then count as not moved. While a curve or
// the margins are edited there are none, so none can be seen or held.
std::vector<vec3d> xGingivaSlotsWidget::GetBottomPoints() const {
    std::vector<vec3d> points;
    if (m_selected < 0 || m_curve || m_params.MarginLineEdit.State) return points;
    const Slot& slot = m_slots[m_selected];
    const double floor = FloorOf(slot);
    for (std::size_t i = 0; i < slot.seeds.size(); ++i) {
        points.push_back(Drop(slot.seeds[i], floor));
        if (i < slot.below.size()) points.back() += vec3d(slot.below[i]);
    }
    return points;
}

int xGingivaSlotsWidget::FindBottomPoint(int x, int y, const xViewWidget* view) const {
    int found = -1;
    // Starts at the reach, so a point has to be nearer than 9 pixels times the pixel ratio, and
    // after that nearer than the best so far.
    double nearest = 9 * view->GetPixelRatio();
    const std::vector<vec3d> points = GetBottomPoints();
    for (std::size_t i = 0; i < points.size(); ++i) {
        const vec3d at = view->WorldToDisplay(points[i]);
        if (const double away = DisplayDistance(at, at, x, y); away < nearest) {
            nearest = away;
            found = static_cast<int>(i);
        }
    }
    return found;
}

// Measures in the world from the picked place on the model to the curves' points, not to the lines
// between them. The slot with the nearest point wins if that is less than 1.5 away.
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
        // The exchange ends the placing before Change refreshes, so the hint and the preview go
        // with it.
        lines.push_back(PutDown(*std::exchange(m_pending, std::nullopt), place));
        Change(std::move(lines), m_params.AddSlotFromLibrary.Label);
        return true;
    }
    // The curves of these modes get the click through the base class, and slots can't be selected
    // meanwhile.
    if (m_curve || m_params.MarginLineEdit.State) return xWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    m_held = view->IsViewMode3D() ? FindBottomPoint(x, y, view) : -1;
    if (m_held >= 0) {
        // Shift puts a bottom point into the choice or takes it out again, and starts no drag.
        if (keys == TModifierKeys::Shift) {
            if (!m_chosen.erase(m_held)) m_chosen.insert(m_held);
            m_held = -1;
        }
        m_way = {};
        DrawBottoms();
        return true;
    }
    const int slot = Find(x, y, view);
    if (slot < 0) return false;
    // The chosen numbers count the seeds of one slot and mean nothing for another.
    if (slot != m_selected) m_chosen.clear();
    m_selected = slot;
    keys == TModifierKeys::Control ? Draw(slot) : Refresh();
    // The slot's first point gives the depth at which the mouse is followed. Only Shift takes a
    // grip, so a plain click selects without moving anything.
    const vec3d depth(m_slots[slot].points.front());
    if (keys == TModifierKeys::Shift) m_grip = view->DisplayToWorld(x, y, &depth);
    m_way = {};
    return true;
}

bool xGingivaSlotsWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (vec3d place; m_pending && view->IsViewMode3D() && view->Pick(x, y, {m_model->GetActor()}, place)) {
        std::vector<vec3f> line;
        // The preview joins the shifted seeds directly, without the surface. PutDown lays the real
        // curve on the click.
        for (const vec3f& p : m_pending->seeds) line.push_back(p + vec3f(place));
        shapes::SetTube(m_selectedTube, line, true, tubeRadius);
        xDocument::GetDocumentState()->SceneRefresh();
        return true;
    }
    if (m_held >= 0) {
        Slot& slot = m_slots[m_selected];
        const vec3d from = GetBottomPoints()[m_held];
        vec3d way = view->DisplayToWorld(x, y, &from) - view->DisplayToWorld(lastX, lastY, &from);
        // With a flat base the points stay at their height: for up (0, 0, 1) the way (1, 2, 3)
        // becomes (1, 2, 0).
        if (m_params.FlatBase.Value) way -= m_up * dot(way, m_up);
        slot.below.resize(slot.seeds.size());
        for (int i = 0; i < static_cast<int>(slot.below.size()); ++i)
            if (i == m_held || (m_chosen.count(m_held) && m_chosen.count(i))) slot.below[i] += vec3f(way);
        m_way += way;
        DrawBottoms();
        xDocument::GetDocumentState()->SceneRefresh();
        return true;
    }
    if (!m_grip) return xWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    // Measured from the grip each time, not summed. The slot itself stays as it is until the
    // release, and only its tube moves.
    m_way = view->DisplayToWorld(x, y, &*m_grip) - *m_grip;
    std::vector<vec3f> moved = m_slots[m_selected].points;
    for (vec3f& p : moved) p += vec3f(m_way);
    shapes::SetTube(m_selectedTube, moved, true, tubeRadius);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xGingivaSlotsWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (std::exchange(m_held, -1) >= 0) {
        const int selected = m_selected;
        const std::set<int> chosen = m_chosen;
        // m_slots has the moves already; Change is there for Keep. It clears the selection and the
        // chosen points, which are put back so that the next drag can go on with them.
        if (length(m_way) > 0) Change(Slots(m_slots), QObject::tr("Points Modified"));
        m_selected = selected;
        m_chosen = chosen;
        Refresh();
        return true;
    }
    if (!std::exchange(m_grip, std::nullopt)) return xWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // A click with Shift but no movement would otherwise lay the curve anew and make a step.
    if (length(m_way) == 0) return true;
    Slots lines = m_slots;
    lines[m_selected] = PutDown(lines[m_selected], m_way);
    Change(std::move(lines), QObject::tr("Move Slot"));
    return true;
}

void xGingivaSlotsWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    // Unlike in tools that add their actors to m_parts, these two aren't added there, so they get
    // the event here.
    m_actors.OnViewWidgetEvent(view, event);
    m_below.OnViewWidgetEvent(view, event);
    xWidget::OnViewWidgetEvent(view, event);
}

// Starts a curve for a new slot with -1, or for an existing one from its seeds. m_selected tells
// Apply later which of the two it was.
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
    // Drawing goes on after the message, with the points so far.
    if (m_curve->GetControlPoints().size() < 3)
        return (void)xError::ShowError(QObject::tr("A slot needs at least three points."), GetLabel());
    Slot slot;
    for (const vec3d& p : m_curve->GetControlPoints()) slot.seeds.emplace_back(p);
    // A slot that is drawn anew keeps its height and the moves of its bottom. A new one has the
    // defaults of Slot.
    if (m_selected >= 0) {
        slot.height = m_slots[m_selected].height;
        slot.below = KeepMoves(m_slots[m_selected], slot.seeds);
    }
    slot.points = m_curve->GetPath(true);
    Slots lines = m_slots;
    const bool isNew = m_selected < 0;
    if (isNew)
        lines.push_back(std::move(slot));
    else
        lines[m_selected] = std::move(slot);
    // Only now, since it destroys the curve whose points and path were read above.
    StopDrawing();
    Change(std::move(lines), isNew ? m_params.AddSlot.Label : GetLabel());
}

// Stores first, so that Keep gets the list as the tool now has it. Selection, chosen points and
// grip are gone afterwards.
void xGingivaSlotsWidget::Change(Slots lines, const QString& step) {
    SetSlots(std::move(lines));
    if (Keep) Keep(m_slots, step);
}

// The height along m_up of the curve's lowest point, less the slot's height. With up (0, 0, 1),
// points at z 5, 4 and 6 and a height of 3 give 1.
double xGingivaSlotsWidget::FloorOf(const Slot& slot) const {
    double low = std::numeric_limits<double>::max();
    for (const vec3f& p : slot.points) low = std::min(low, dot(vec3d(p), m_up));
    return low - slot.height;
}

// Moves p along m_up until its height is `floor`: with up (0, 0, 1) and floor 1, (1, 2, 5) becomes
// (1, 2, 1).
vec3d xGingivaSlotsWidget::Drop(const vec3f& p, double floor) const {
    return vec3d(p) - m_up * (dot(vec3d(p), m_up) - floor);
}

void xGingivaSlotsWidget::DrawBottoms() {
    std::vector<std::vector<vec3f>> bottoms;
    for (const Slot& slot : m_slots) {
        const double floor = FloorOf(slot);
        // Moves are stored for the seeds but needed for each curve point, so they are spread over
        // the curve first. An empty result means that nothing was led aside.
        const std::vector<vec3f> moves = SpreadMoves(slot.points, slot.seeds, slot.below);
        auto& line = bottoms.emplace_back();
        for (std::size_t i = 0; i < slot.points.size(); ++i)
            line.push_back(vec3f(Drop(slot.points[i], floor)) + (moves.empty() ? vec3f() : moves[i]));
    }
    shapes::SetTubes(m_bottoms, bottoms, true, tubeRadius / 2);
    std::vector<vec3d> plain, chosen;
    const std::vector<vec3d> points = GetBottomPoints();
    for (std::size_t i = 0; i < points.size(); ++i)
        (m_chosen.count(static_cast<int>(i)) ? chosen : plain).push_back(points[i]);
    shapes::SetBalls(m_bottomPoints, plain, pointRadius);
    shapes::SetBalls(m_chosenPoints, chosen, pointRadius);
}

void xGingivaSlotsWidget::Refresh() {
    std::vector<std::vector<vec3f>> chosen, others, margins;
    for (std::size_t i = 0; i < m_slots.size(); ++i) {
        const bool isSelected = static_cast<int>(i) == m_selected;
        // The slot that is being drawn anew is left out, as its curve stands in for it. Margins
        // with a curve are left out below for the same reason.
        if (!isSelected || !m_curve) (isSelected ? chosen : others).push_back(m_slots[i].points);
    }
    DrawBottoms();
    for (const Margin& margin : m_margins)
        if (!margin.curve) margins.push_back(margin.line.points);
    shapes::SetTubes(m_selectedTube, chosen, true, tubeRadius);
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
    // Passes false so as not to emit: a change of this control counts as the user's and would make
    // a step.
    if (m_selected >= 0) m_params.SetSlotHeightEmit(m_slots[m_selected].height, false);
    m_params.SetRemoveSelectedSlotEnable(!m_curve && m_selected >= 0);
    m_params.SetRemoveLastSlotEnable(!m_curve && !m_slots.empty());
    m_params.SetRemoveAllSlotsEnable(!m_curve && !m_slots.empty());
    SetHint(m_curve     ? QObject::tr("Click around the gum that is to come off.")
            : m_pending ? QObject::tr("Click where the slot goes.")
                        : QString());
    xDocument::GetDocumentState()->SceneRepaint();  // curves come and go
}
