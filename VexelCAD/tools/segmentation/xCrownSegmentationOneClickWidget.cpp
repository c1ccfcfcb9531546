/*
 * Turns clicks and brush strokes on a scan in a 3D view into marks and shows the labels that come
 * of them. The mouse handlers edit m_marks directly, Changed hands a copy to Keep, and whoever
 * keeps the marks answers through SetTeeth or SetLabels. After SeparateOne the widget answers
 * itself: Keep then runs the separation for one tooth, and Apply gives out the result. OnStarted
 * has to prepare m_surface and m_separation first, and left drags are refused until then. While
 * m_edit exists, the left button, mouse moves and key presses go to the base class instead.
 */
#include "VexelCAD/tools/segmentation/xCrownSegmentationOneClickWidget.h"

#include <numbers>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/ml/frame.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationCurveEditWidget.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;

namespace {

// Painted seeds are drawn with seedRadius whatever the radius of their mark. The ball of a held
// click grows by 1.3, from 0.6 to 0.78.
constexpr double ballRadius = 0.6, seedRadius = 0.15;
constexpr double reach = 12;  // of the mouse to a ball, in pixels before scaling

}  // namespace

// Automatic and Export are looked up when their button is pressed, so they may be set after
// construction. The three parameters hidden here belong to work on a single part, and SeparateOne
// shows them again.
xCrownSegmentationOneClickWidget::xCrownSegmentationOneClickWidget(xMeshLabel* scan)
    : xMeshEditWidget(scan, false), m_colors(scan) {
    m_parts.Add(m_colors, m_actors, m_brushActor, m_numbers);
    m_params.AutomaticSegmentation.AIIconAdded = true;
    Bind(m_params.AutomaticSegmentation, [this] {
        if (Automatic) Automatic();
    });
    Bind(m_params.ClearAllPoints, [this] { Clear(-1); });
    Bind(m_params.ExportSegmentations, [this] {
        if (Export) Export();
    });
    // While no tooth is chosen m_tooth is 0, and then this clears the painted background seeds.
    Bind(m_params.ClearCurrentCrownSeeds, [this] { Clear(m_tooth); });
    m_params.SetInvertSegmentationVisible(false);
    m_params.SetCurveEditVisible(false);
    m_params.SetApplyVisible(false);
    m_brushActor.Add(m_brush, xColor(0.06f, 0.87f, 0.06f));
}

// The comparison with the switch works as an exclusive or. For tooth 3 the labels 3, 0, 5 give
// true, false, false, and inverted false, true, true. Without labels the result is empty.
std::vector<bool> xCrownSegmentationOneClickWidget::FindOne() const {
    std::vector<bool> inside;
    for (const unsigned char label : m_labels)
        inside.push_back((label == m_tooth) != m_params.InvertSegmentation.Value);
    return inside;
}

// Call this before the tool starts: `known` is only put into Ready, which OnStarted calls once the
// separation exists. It also replaces Keep, so from here on edits no longer reach a keeper set
// earlier.
void xCrownSegmentationOneClickWidget::SeparateOne(int tooth,
                                                   std::function<void(const std::vector<bool>& inside)> apply,
                                                   const Marks& known) {
    m_params.SetAutomaticSegmentationVisible(false);
    m_params.SetExportSegmentationsVisible(false);
    m_params.SetClearCurrentCrownSeedsVisible(false);
    m_params.SetSelectSeedsLabelVisible(false);
    m_params.SetInvertSegmentationVisible(true);
    m_params.SetCurveEditVisible(true);
    m_params.SetCurveEditEnable(false);
    m_params.SetApplyVisible(true);
    m_params.SetApplyEnable(false);
    // Inverting needs no new separation, since the labels stay and only FindOne reads them the
    // other way round.
    m_params.InvertSegmentation.ChangedCallback = [this](bool, bool) { ShowOne(); };
    Keep = [this](const Marks& marks, const QString& step) { SeparateMarks(marks, step); };
    if (!known.empty()) Ready = [this, known] { SeparateMarks(known, GetLabel()); };
    Bind(m_params.CurveEdit, [this] { EditBorder(!m_edit); });
    // FindOne is evaluated before `last` is entered, and `last` lives on the stack, so the call
    // can finish even if this lambda is destroyed along with the widget.
    Bind(m_params.Apply, [this, apply = std::move(apply)] {
        const auto last = apply;  // it may end the tool
        last(FindOne());
    });
    SetTooth(tooth);
}

// Stands in for the keeper when one part is separated. If the separation fails or is given up, the
// edited marks stay but Apply and Edit remain disabled, so that no result of older marks can be
// applied.
void xCrownSegmentationOneClickWidget::SeparateMarks(const Marks& marks, const QString& step) {
    if (!m_separation) return;
    EditBorder(false);
    // What was found before belongs to other marks.
    m_params.SetApplyEnable(false);
    m_params.SetCurveEditEnable(false);
    const ToolLock lock(m_toolLayer);
    const auto found = RunWithProgress(step, [&](Job& job) { return m_separation->Separate(marks, job); });
    if (!Succeeded(found, GetLabel())) return;
    // SetTeeth shows the labels as they were found, so ShowOne has to come after it to bring in
    // the inversion. Apply and Edit are enabled only if at least one point got the label of the
    // tooth.
    SetTeeth(marks, *found);
    const bool there = std::ranges::count(m_labels, m_tooth) > 0;
    m_params.SetApplyEnable(there);
    m_params.SetCurveEditEnable(there);
    ShowOne();
}

// Colours what Apply would give: points inside get m_tooth, the others 0. While the border is
// edited the list stays empty, because m_edit is handed the labels to show.
void xCrownSegmentationOneClickWidget::ShowOne() {
    ToothLabels shown;
    if (!m_edit)
        for (const bool inside : FindOne()) shown.push_back(static_cast<unsigned char>(inside ? m_tooth : 0));
    m_colors.Show(shown);
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
}

// Asking for the state that already holds does nothing, so SeparateMarks can call this without
// checking. On the way out m_edit has to be null before ShowOne, which would otherwise still show
// an empty list.
void xCrownSegmentationOneClickWidget::EditBorder(bool on) {
    if (on == (m_edit != nullptr)) return;
    m_params.SetCurveEditState(on);
    m_actors.SetVisibility(!on);
    if (!on) {
        m_parts.Remove(std::exchange(m_edit, nullptr));
        Refresh();
        return ShowOne();
    }
    // The labels of other teeth are dropped for good here. That doesn't change what Apply gives,
    // as FindOne asks only whether a label equals m_tooth.
    for (unsigned char& label : m_labels)
        if (label != m_tooth) label = 0;
    m_edit = m_parts.Own(std::make_unique<xCrownSegmentationCurveEditWidget>(m_object));
    m_edit->Keep = [this](int tooth, const std::vector<vec3f>& stroke) {
        if (Succeeded(RedrawToothBorder(m_surface.get(), m_labels, tooth, stroke), GetLabel()))
            m_edit->SetLabels(m_labels, true);
    };
    // The lambda holds a copy of the labels from the moment editing began, so a reset takes back
    // all strokes since then and not just the last one.
    m_edit->Reset = [this, found = m_labels] { m_edit->SetLabels(m_labels = found, false); };
    m_numbers.Show({});
    ShowOne();
    SetHint(QObject::tr("You can edit each crown margin by drawing the desired outline with the LMB."));
    m_edit->SetLabels(m_labels, false);
}

// The mesh is first brought into the patient, as marks and picked places lie there too. If the
// preparation fails the tool ends, and Ready isn't called.
void xCrownSegmentationOneClickWidget::OnStarted() {
    m_object->GetTransformedMesh(m_surface.get());
    const ToolLock lock(m_toolLayer);
    auto made = RunWithProgress(QObject::tr("Preprocess Mesh"),
                                [&](Job& job) { return ToothSeparation::Make(m_surface.get(), job); });
    if (!Succeeded(made, GetLabel())) return Finish();
    m_separation = std::make_shared<const ToothSeparation>(std::move(*made));
    Refresh();
    if (Ready) Ready();
}

// A drag in progress is dropped, because m_held is an index into the old marks and could point to
// another one or past the end. The release of the button then finds Drag::None and does nothing.
// Empty labels leave m_labels as it is.
void xCrownSegmentationOneClickWidget::SetTeeth(const Marks& marks, const ToothLabels& labels) {
    m_marks = marks;
    m_drag = Drag::None;
    m_held = -1;
    if (!labels.empty()) SetLabels(labels);
    Refresh();
}

void xCrownSegmentationOneClickWidget::SetLabels(const ToothLabels& labels) {
    m_labels = labels;
    m_colors.Show(labels);
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
}

void xCrownSegmentationOneClickWidget::SetTooth(int tooth) {
    m_tooth = tooth;
    Refresh();
}

// Gives the index in m_marks of the click nearest to the mouse on the screen, or -1, also when the
// mouse is off the scan. At a pixel ratio of 2 the reach is 24 pixels: of two balls 10 and 20
// pixels away the first wins, and one at 30 isn't found.
int xCrownSegmentationOneClickWidget::FindClick(int x, int y, const xViewWidget* view) const {
    double nearest = reach * view->GetPixelRatio();
    int found = -1;
    vec3d place;
    if (!view->Pick(x, y, {m_object->GetActor()}, place)) return found;
    for (std::size_t i = 0; i < m_marks.size(); ++i) {
        // What lies behind the surface can't be meant.
        if (!m_marks[i].IsClick() || distance(vec3d(m_marks[i].place), place) > 4) continue;
        const vec3d at = view->WorldToDisplay(vec3d(m_marks[i].place));
        const double away = std::hypot(at.x - x, at.y - y);
        if (away < nearest) nearest = away, found = static_cast<int>(i);
    }
    return found;
}

// Without a drag this only looks for a ball under the mouse and shows the brush if a modifier is
// held and there is none. During a drag the mark or stroke follows the surface. Off the scan the
// event is still consumed, but the mark stays where it last was.
bool xCrownSegmentationOneClickWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys,
                                                   xViewWidget* view) {
    if (m_edit) return xMeshEditWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    if (!view->IsViewMode3D()) return false;
    vec3d place;
    if (m_drag == Drag::None) {
        const int held = FindClick(x, y, view);
        const bool paints = held < 0 && keys != TModifierKeys::None;
        ShowBrush(paints && view->Pick(x, y, {m_object->GetActor()}, place) ? std::optional(place) : std::nullopt);
        // The balls are rebuilt only when another one is held, not on each move.
        if (held != std::exchange(m_held, held)) Refresh();
        return held >= 0;
    }
    if (m_drag == Drag::Removes || !view->Pick(x, y, {m_object->GetActor()}, place)) return true;
    if (m_drag == Drag::Paints || m_drag == Drag::Wipes)
        Paint(vec3f(place)), ShowBrush(place);
    else
        m_marks[m_held].place = vec3f(place);
    Refresh();
    return true;
}

// On a ball, a plain press moves it and Alt removes it. Elsewhere a plain press adds the click of
// the current tooth, Alt wipes painted seeds, Shift paints background and Control paints the
// current tooth. m_before lets the release tell a press from a real move.
bool xCrownSegmentationOneClickWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_edit) return xMeshEditWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    vec3d place;
    if (!view->IsViewMode3D() || !m_separation || !view->Pick(x, y, {m_object->GetActor()}, place)) return false;
    m_before = m_marks;
    m_held = FindClick(x, y, view);
    const bool plain = keys == TModifierKeys::None;
    if (m_held >= 0 && (plain || keys == TModifierKeys::Alt)) {
        m_drag = plain ? Drag::Moves : Drag::Removes;
        return true;
    }
    if (plain) {
        const auto isOwn = [this](const ToothMark& mark) { return mark.IsClick() && mark.tooth == m_tooth; };
        // A tooth gets one click here. If it has one already, or no tooth is chosen, the press
        // isn't consumed.
        if (m_tooth == 0 || std::any_of(m_marks.begin(), m_marks.end(), isOwn)) return false;
        m_held = static_cast<int>(m_marks.size());
        // The new mark goes to the end and is held at once, so OnMouseMove drags it just as it
        // does for Drag::Moves.
        m_marks.push_back({m_tooth, vec3f(place), 0});
        m_drag = Drag::Adds;
    } else if (keys == TModifierKeys::Alt) {
        m_drag = Drag::Wipes;
    } else if (keys == TModifierKeys::Shift || (keys == TModifierKeys::Control && m_tooth)) {
        m_painted = keys == TModifierKeys::Shift ? 0 : m_tooth;
        m_drag = Drag::Paints;
    } else {
        return false;
    }
    // A press without any movement already paints or wipes once. For Drag::Adds the mark has been
    // placed above.
    if (m_drag != Drag::Adds) Paint(vec3f(place));
    Refresh();
    return true;
}

bool xCrownSegmentationOneClickWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (m_edit) return xMeshEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
    const Drag drag = std::exchange(m_drag, Drag::None);
    if (drag == Drag::None) return false;
    // A ball that was pressed but not moved means that its tooth is chosen. Nothing changed, so no
    // step of undo is made.
    if (drag == Drag::Moves && m_marks == m_before) {
        if (ToothChosen) dispatch([this, chosen = ToothChosen, tooth = m_marks[m_held].tooth] { chosen(tooth); });
        return true;
    }
    // The ball goes only on release, while m_held is still its index. After that m_held has to be
    // reset before Changed, whose Refresh reads it.
    if (drag == Drag::Removes) m_marks.erase(m_marks.begin() + m_held);
    m_held = -1;
    Changed(drag == Drag::Adds      ? QObject::tr("Point Added")
            : drag == Drag::Moves   ? QObject::tr("Point Moved")
            : drag == Drag::Removes ? QObject::tr("Point Removed")
                                    : QObject::tr("Crown Seeds"));
    return true;
}

/// Whose seeds and crown the brush would cover most of there; 0: nobody's. A point of a crown counts as two seeds.
int xCrownSegmentationOneClickWidget::FindTooth(const vec3f& place) const {
    const float radius = m_params.BrushDiameter.Value / 2;
    std::map<int, int> votes;
    for (const ToothMark& mark : m_marks)
        if (mark.tooth && distance(mark.place, place) < radius + mark.radius) ++votes[mark.tooth];
    // The point ids index m_labels, so the crown votes only if there is one label for each point
    // of the mesh. The tree lies in the mesh's own space, which is why place and radius are
    // converted, unlike for the marks.
    if (m_labels.size() == m_object->GetMesh()->Points().size())
        for (const int id :
             m_object->GetMesh()->point_tree()->within(ToOwn(vec3d(place)), static_cast<float>(ToOwn(radius))))
            if (m_labels[id]) votes[m_labels[id]] += 2;
    // Three seeds of tooth 5 against two points of tooth 6 make 3 to 4, so 6 wins. With equal
    // votes the lower number wins, as the map is sorted and the first maximum is taken.
    const auto most = std::ranges::max_element(votes, {}, [](const auto& vote) { return vote.second; });
    return most == votes.end() ? 0 : most->first;
}

// With Control on the scan the press is consumed even if no tooth is found there. Everything else
// goes to the base class.
bool xCrownSegmentationOneClickWidget::OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    vec3d place;
    if (keys != TModifierKeys::Control || !view->IsViewMode3D() || !view->Pick(x, y, {m_object->GetActor()}, place))
        return xMeshEditWidget::OnMouseRightBeginDrag(x, y, keys, view);
    if (const int tooth = FindTooth(vec3f(place)); tooth && ToothChosen)
        dispatch([this, chosen = ToothChosen, tooth] { chosen(tooth); });
    return true;
}

bool xCrownSegmentationOneClickWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::Shift) return xMeshEditWidget::OnMouseWheel(steps, keys, view);
    const auto& size = m_params.BrushDiameter;
    // With a Step of 0.25, two steps of the wheel take a diameter of 1 to 1.5. Clamped keeps it in
    // the range of the parameter.
    m_params.SetBrushDiameterEmit(size.Clamped(size.Value + static_cast<float>(steps) * size.Step), true);
    ShowBrush(m_brushAt);
    return true;
}

// Lays a circle into the plane of the nearest triangle and pulls its points onto the surface, so
// the ring follows the relief. At a diameter of 1 there are 36 points, 10 degrees apart, 0.5 from
// the middle before they are pulled. Without a place the ring is emptied.
void xCrownSegmentationOneClickWidget::ShowBrush(const std::optional<vec3d>& place) {
    // With nothing shown and nothing to show the scene needn't be refreshed, which spares a
    // refresh on each plain mouse move.
    if (!place && !m_brushAt) return;
    m_brushAt = place;
    m_brush->Initialize();
    if (place && m_surface->HasPolys()) {
        const auto tree = m_surface->polygon_tree();
        const auto points = m_surface->Points();
        const auto [a, b, c] = m_surface->Triangles()[tree->closest(vec3f(*place)).id];
        const vec3d up(normalized(cross(points[b] - points[a], points[c] - points[a])));
        const ml::frame plane = ml::frame::upright(*place, up);
        const double radius = m_params.BrushDiameter.Value / 2;
        constexpr int Steps = 36;
        constexpr double Width = 0.07;
        std::vector<vec3f> ring;
        for (int i = 0; i < Steps; ++i) {
            const double angle = 2 * std::numbers::pi * i / Steps;
            const vec3d beside(plane.Out({std::cos(angle) * radius, std::sin(angle) * radius, 0}));
            ring.push_back(tree->closest(vec3f(beside)).point);
        }
        shapes::SetTube(m_brush, ring, true, Width);
    }
    m_brush->Modified();
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRefresh();
}

bool xCrownSegmentationOneClickWidget::OnKeyRelease(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    // Releasing a modifier ends what the brush announced. If another one is still held, the next
    // mouse move shows the ring again.
    if (m_drag == Drag::None) ShowBrush({});
    return xMeshEditWidget::OnKeyRelease(key, autoRepeat, keys, view);
}

void xCrownSegmentationOneClickWidget::OnLeave(xViewWidget* view) {
    ShowBrush({});
    xMeshEditWidget::OnLeave(view);
}

bool xCrownSegmentationOneClickWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    if (m_edit) return xMeshEditWidget::OnKeyPress(key, autoRepeat, keys, view);
    if ((key != Qt::Key_Left && key != Qt::Key_Right) || m_drag != Drag::None || !Step) return false;
    Step(key == Qt::Key_Right ? 1 : -1);
    return true;
}

// Wiping takes painted seeds that the brush touches and leaves clicks alone. Painting puts down
// one seed of the brush's size.
void xCrownSegmentationOneClickWidget::Paint(const vec3f& place) {
    const float radius = m_params.BrushDiameter.Value / 2;
    if (m_drag == Drag::Wipes) {
        std::erase_if(m_marks, [&](const ToothMark& mark) {
            return !mark.IsClick() && distance(mark.place, place) < radius + mark.radius;
        });
        return;
    }
    // Keeps a slow stroke from piling up seeds. At a diameter of 1 the next seed has to be at
    // least 0.25 from one of the same tooth, unless that one is smaller than the brush.
    const auto covers = [&](const ToothMark& mark) {
        return mark.tooth == m_painted && mark.radius >= radius && distance(mark.place, place) < radius / 2;
    };
    if (std::none_of(m_marks.begin(), m_marks.end(), covers)) m_marks.push_back({m_painted, place, radius});
}

/// Of one tooth its painted seeds; -1: all there is.
void xCrownSegmentationOneClickWidget::Clear(int tooth) {
    std::erase_if(m_marks,
                  [=](const ToothMark& mark) { return tooth < 0 || (!mark.IsClick() && mark.tooth == tooth); });
    Changed(tooth < 0 ? m_params.ClearAllPoints.Label : m_params.ClearCurrentCrownSeeds.Label);
}

// Keep gets a copy of the marks, since it may lead to SetTeeth, which overwrites m_marks while the
// argument is still in use.
void xCrownSegmentationOneClickWidget::Changed(const QString& step) {
    Refresh();
    // The drag has to be over before a window opens.
    if (Keep) dispatch([this, step] { Keep(Marks(m_marks), step); });
}

void xCrownSegmentationOneClickWidget::Refresh() {
    std::map<int, std::vector<vec3d>> places;  // painted seeds by their tooth, clicks by 100 more
    std::vector<ToolLabels::Label> numbers;
    for (std::size_t i = 0; i < m_marks.size(); ++i) {
        const ToothMark& mark = m_marks[i];
        // The seeds of tooth 11 go under 11 and its click under 111, and `what % 100` gives the
        // tooth back. This holds only for tooth numbers below 100.
        places[mark.tooth + 100 * mark.IsClick()].emplace_back(mark.place);
        if (mark.IsClick()) numbers.push_back({NameTooth(mark.tooth), vec3d(mark.place), xColor(1, 1, 1)});
    }
    bool fresh = false;
    for (const auto& [what, all] : places) {
        auto& shape = m_shapes[what];
        if (shape) continue;
        shape = vtkSmartPointer<vtkPolyData>::New();
        m_actors.Add(shape, what == 0 ? xColor(0.1f, 0.1f, 0.1f) : GetToothColor(what % 100, true));
        fresh = true;
    }
    // Goes over all shapes ever made, not just over places: a group whose last mark is gone gets
    // an empty list here, and its balls vanish while the actor stays for later use.
    for (const auto& [what, shape] : m_shapes) {
        const bool held =
            m_held >= 0 && m_held < static_cast<int>(m_marks.size()) && what == m_marks[m_held].tooth + 100;
        shapes::SetBalls(shape, places[what], what < 100 ? seedRadius : held ? ballRadius * 1.3 : ballRadius);
        shape->Modified();
    }
    m_numbers.Show(numbers);
    m_params.SetClearAllPointsEnable(!m_marks.empty());
    m_params.SetExportSegmentationsEnable(!m_marks.empty());
    SetHint(m_tooth == 0 ? QObject::tr("Choose a tooth in the chart.")
                         : QObject::tr("Click on the middle of tooth %1.").arg(NameTooth(m_tooth)));
    if (const auto& state = xDocument::GetDocumentState()) fresh ? state->SceneRepaint() : state->SceneRefresh();
}
