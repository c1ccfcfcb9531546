/*
 * Lets closed lines be dragged over the surfaces of teeth and reports the changed ones. The start
 * of a drag copies all teeth to m_before, and each mouse move computes the lines from that copy,
 * so steps don't add up and the end can tell what has changed. Without group mode a stretch of one
 * line is pulled; in group mode the chosen lines are raised at one side, and a click beside the
 * lines chooses teeth. The picker, m_teeth and m_alive share one index, which is why SetTeeth
 * fills them together.
 */
#include "VexelCAD/tools/teeth/xTeethLibraryGingivalAttachmentsWidget.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

xTeethLibraryGingivalAttachmentsWidget::xTeethLibraryGingivalAttachmentsWidget(xMeshLabel* gum)
    : xMeshEditWidget(gum, false) {
    m_parts.Add(m_actors);
    m_actors.Add(m_lines, xColor(0.9f, 0.1f, 0.1f));
    m_actors.Add(m_others, xColor(0.5f, 0.5f, 0.5f));
    m_actors.Add(m_held, xColor(0.06f, 0.87f, 0.06f));
    const auto choose = [this](bool all) {
        m_params.SetSelectAllState(all);
        m_chosen.clear();
        for (const Tooth& tooth : m_teeth)
            if (all) m_chosen.insert(tooth.number);
        Refresh();
    };
    Bind(m_params.GroupModify, [this, choose] {
        // IsGroup() reads this state, so the lines below already see the new mode. Each change of
        // mode starts with no tooth chosen.
        m_params.SetGroupModifyState(!IsGroup());
        m_params.SetSelectAllEnable(IsGroup());
        choose(false);
    });
    Bind(m_params.SelectAll, [this, choose] { choose(!m_params.SelectAll.State); });
    m_params.SetSelectAllEnable(false);
    SetHint(QObject::tr("Pull the lines to where the gum is to begin."));
}

void xTeethLibraryGingivalAttachmentsWidget::SetTeeth(std::vector<Tooth> teeth) {
    m_teeth = std::move(teeth);
    // An index into the former list means nothing for the new one, so pointing and dragging both
    // start over.
    m_pointed = -1;
    m_dragging = false;
    m_gum.reset();  // whoever calls this may have shown all objects anew
    if (!m_teeth.empty()) m_gum.emplace(m_object, [](xVisualObject& object) { object.SetOpacity(0.4, false); });
    m_picker.Clear();
    m_alive.clear();
    for (const Tooth& tooth : m_teeth) {
        m_picker.Add(tooth.object);
        m_alive.push_back(tooth.object->track_lifetime());
    }
    Refresh();
}

int xTeethLibraryGingivalAttachmentsWidget::Pick(int x, int y, xViewWidget* view) {
    std::vector<Tooth> left;  // the user may have deleted some
    for (std::size_t i = 0; i < m_teeth.size(); ++i)
        if (m_alive[i]) left.push_back(m_teeth[i]);
    // The list is rebuilt before the picker is asked, so that it doesn't work with deleted
    // objects. This also ends a drag under way, because SetTeeth resets m_dragging.
    if (left.size() != m_teeth.size()) SetTeeth(std::move(left));
    return m_picker.Pick(x, y, view);
}

int xTeethLibraryGingivalAttachmentsWidget::FindLine(const vec3f& place) const {
    constexpr float Reach = 0.7f;  // of the mouse to a line, in mm
    // Compared as squares, which saves the roots: 0.7 mm becomes 0.49. Lines of teeth that aren't
    // chosen are passed over, so a click on them falls through to choosing the tooth.
    float nearest = Reach * Reach;
    int found = -1;
    for (int i = 0; i < static_cast<int>(m_teeth.size()); ++i)
        for (const vec3f& p : m_teeth[i].line)
            if (const float away = distance2(p, place); away < nearest && IsChosen(i)) nearest = away, found = i;
    return found;
}

void xTeethLibraryGingivalAttachmentsWidget::Raise(int tooth, double way, double side) {
    const auto& [x, y, z, centre] = m_teeth[tooth].stands;
    const auto tree = m_teeth[tooth].body->polygon_tree();
    std::vector<vec3f>& line = m_teeth[tooth].line;
    for (std::size_t i = 0; i < line.size(); ++i) {
        // What is left of the direction from the middle once its share along the tooth's axis z is
        // taken out, so that only the side counts and not the height.
        const vec3d p(m_before[tooth].line[i]), out = p - centre, across = out - z * dot(out, z);
        // From 1 at the held side down to 0 at the opposite one. With side 1 and way 2, a point
        // towards x rises by 2 mm, one at a right angle to it by 1, and one facing away from x not
        // at all.
        const double part = (1 + dot(normalized(across), x) * side) / 2;
        // The raised point may hang in the air or lie inside the tooth, so it is put back on the
        // surface.
        line[i] = tree->closest(vec3f(p + z * (way * part))).point;
    }
}

void xTeethLibraryGingivalAttachmentsWidget::Drag(const vec3d& to, bool single) {
    Tooth& held = m_teeth[m_pointed];
    const std::vector<vec3f>& before = m_before[m_pointed].line;
    if (!IsGroup()) {
        constexpr float Reach = 3;  // mm to both sides that follow
        // The mouse may be over another tooth, so its place is first brought onto the held one.
        const vec3f on = held.body->polygon_tree()->closest(vec3f(to)).point;
        held.line = PullMarginLine(before, m_at, on, Reach, held.body.get());
        return;
    }
    // Only the part of the drag along the held tooth's axis counts. The other teeth get the same
    // length, each along its own axis.
    const double way = dot(to - m_from, held.stands.z);
    // The half of the tooth in which the line was gripped decides which side goes up or down on
    // all the teeth.
    const double side = dot(vec3d(before[m_at]) - held.stands.origin, held.stands.x) < 0 ? -1 : 1;
    for (int i = 0; i < static_cast<int>(m_teeth.size()); ++i)
        if (single ? i == m_pointed : IsChosen(i)) Raise(i, way, side);
}

bool xTeethLibraryGingivalAttachmentsWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys,
                                                         xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    // Must come before m_dragging is read: Pick may drop deleted teeth and end the drag, and
    // m_pointed would then no longer fit the list.
    const bool over = Pick(x, y, view) >= 0;
    if (!m_dragging) {
        const int pointed = over ? FindLine(vec3f(m_picker.PickedPoint())) : -1;
        // Redraws only when another line comes under the mouse, not at each move.
        if (pointed != std::exchange(m_pointed, pointed)) Refresh();
        return pointed >= 0;
    }
    // Beside the teeth there is no place to pull to, so the line waits where it is and the drag
    // goes on.
    if (!over) return true;
    Drag(m_picker.PickedPoint(), keys == TModifierKeys::Control);
    Refresh();
    return true;
}

bool xTeethLibraryGingivalAttachmentsWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || (keys != TModifierKeys::None && keys != TModifierKeys::Control)) return false;
    const int tooth = Pick(x, y, view);
    if (tooth < 0) return false;
    m_from = m_picker.PickedPoint();
    m_pointed = FindLine(vec3f(m_from));
    if (m_pointed >= 0) {
        const std::vector<vec3f>& line = m_teeth[m_pointed].line;
        m_at = std::ranges::min_element(line, {}, [&](const vec3f& p) { return distance2(p, vec3f(m_from)); }) -
               line.begin();
        // All teeth are copied, not just the held one, since a group drag changes several lines.
        m_before = m_teeth;
        return m_dragging = true;
    }
    if (!IsGroup() || keys != TModifierKeys::None) return false;
    // A click toggles: erase returns 0 if the tooth wasn't chosen, and then it is added.
    if (m_chosen.erase(m_teeth[tooth].number) == 0) m_chosen.insert(m_teeth[tooth].number);
    m_params.SetSelectAllState(m_chosen.size() == m_teeth.size());
    Refresh();
    return true;
}

bool xTeethLibraryGingivalAttachmentsWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    if (!std::exchange(m_dragging, false)) return false;
    std::map<int, std::vector<vec3f>> changed;
    // Both lists have the same length here, because SetTeeth, which could change that, also ends
    // the drag. A drag that moved nothing leaves the map empty and makes no step of undo.
    for (std::size_t i = 0; i < m_teeth.size(); ++i)
        if (m_teeth[i].line != m_before[i].line) changed[m_teeth[i].number] = m_teeth[i].line;
    // The drag has to be over before a window opens.
    if (Keep && !changed.empty()) dispatch([this, changed] { Keep(changed); });
    return true;
}

/// A line is hidden with its tooth.
void xTeethLibraryGingivalAttachmentsWidget::OnObjectsPropertyChange(::IxObjectsChangeEvent*, xVisualObject*,
                                                                     TVisualObjectProperty property) {
    if (property == TVisualObjectProperty::Visibility) Refresh();
}

void xTeethLibraryGingivalAttachmentsWidget::Refresh() {
    constexpr double Width = 0.1;
    std::vector<std::vector<vec3f>> lines, others, held;
    // Whether the object is alive is tested before its visibility is asked for. The held line goes
    // first, so it keeps its own colour even if its tooth is chosen.
    for (int i = 0; i < static_cast<int>(m_teeth.size()); ++i)
        if (m_alive[i] && m_teeth[i].object->GetVisibility())
            (i == m_pointed ? held : IsChosen(i) ? lines : others).push_back(m_teeth[i].line);
    shapes::SetTubes(m_lines, lines, true, Width);
    shapes::SetTubes(m_others, others, true, Width);
    shapes::SetTubes(m_held, held, true, Width);
    if (const auto& state = xDocument::GetDocumentState()) state->SceneRepaint();
}
