/*
 * Lets the user set, drag and delete marks on a head, one for each kind at most. Begin has to come
 * first, since it fills the list from which the selected kind is read. Changes go into
 * m_landmarks, and LoadSelected then redraws balls, circles and buttons from it. Changed is called
 * when a drag ends or a mark is deleted, not while the mouse moves. Kind 0 means none, both for
 * the selection and for the held mark, so no offered kind may be 0.
 */
#include "VexelCAD/tools/articulator/xAnatomicalArticulatorPlacementWidget.h"

#include <vtkPlane.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/x2DViewWidget.h"

using ml::vec3d;

namespace {

constexpr double Radius = 1.5;
constexpr TViewMode Slices[]{TViewMode::Sagittal, TViewMode::Coronal, TViewMode::Axial};

/// In slices anywhere, otherwise on surfaces.
std::optional<vec3d> PickHead(int x, int y, xViewWidget* view) {
    if (auto* const slice = dynamic_cast<x2DViewWidget*>(view)) return slice->PickedWorldPoint(x, y);
    return PickPlace(x, y, view);
}

}  // namespace

xAnatomicalArticulatorPlacementWidget::xAnatomicalArticulatorPlacementWidget()
    : xWidget(false), m_circles(Radius, {"white", 1}, {"green", 1}) {
    m_actors.Add(m_balls, {"white", 1});
    m_actors.Add(m_selected, {"green", 1});
    m_params.Landmark.ChangedCallback = [this](int, int) { LoadSelected(); };
    Bind(m_params.FindLandmark, [this] { Find(); });
    Bind(m_params.DeleteLandmark, [this] { Delete(); });
}

void xAnatomicalArticulatorPlacementWidget::Begin(const std::vector<Offered>& offered, Landmarks landmarks) {
    m_landmarks = std::move(landmarks);
    std::vector<int> kinds;
    std::vector<QString> names;
    for (const auto& [kind, name] : offered) kinds.push_back(kind), names.push_back(name);
    // Starts at the first kind without a mark: of the kinds 3, 5 and 7 with 3 already placed, it
    // selects position 1. When none is missing it is the first of the list.
    const auto missing = std::ranges::find_if(kinds, [this](int kind) { return !m_landmarks.count(kind); });
    m_params.Landmark.Selected = missing == kinds.end() ? 0 : static_cast<int>(missing - kinds.begin());
    m_params.SetLandmarkItems(kinds, names);
    xDocument::GetInputMode()->NotifyToolParamsChange(nullptr, m_toolLayer);
    LoadSelected();
    xDocument::GetDocumentState()->SceneRepaint();
}

int xAnatomicalArticulatorPlacementWidget::Selected() const {
    // A negative position turns into a huge number here, so the one comparison below catches it as
    // well as a position past the end. An empty list gives 0, too.
    const auto place = static_cast<std::size_t>(m_params.Landmark.Selected);
    return place < m_params.Landmark.Items.size() ? m_params.Landmark.Items[place] : 0;
}

void xAnatomicalArticulatorPlacementWidget::LoadSelected() {
    const bool isThere = m_landmarks.count(Selected()) > 0;
    m_params.SetFindLandmarkEnable(isThere);
    m_params.SetDeleteLandmarkEnable(isThere);
    std::vector<vec3d> others, selected;
    std::vector<SliceBalls::Ball> all;
    for (const auto& [kind, place] : m_landmarks) {
        (kind == Selected() ? selected : others).push_back(place);
        all.push_back({place, kind == Selected()});
    }
    // Both shapes are filled anew in place, as the actors made in the constructor keep showing
    // these same two.
    shapes::SetBalls(m_balls, others, Radius);
    shapes::SetBalls(m_selected, selected, Radius);
    m_circles.Show(std::move(all));
    xDocument::GetDocumentState()->SceneRefresh();
}

void xAnatomicalArticulatorPlacementWidget::Find() const {
    const auto found = m_landmarks.find(Selected());
    if (found == m_landmarks.end()) return;
    // Shifts the three slice planes so that they pass through the mark; their directions stay. A
    // view that isn't in the layout or has no plane is passed over.
    for (const TViewMode mode : Slices)
        if (xView* const view = xDocument::GetViewLayout()->GetView(mode); view && view->GetPlane())
            view->GetPlane()->SetOrigin(vec3d(found->second).data());
    xDocument::GetDocumentState()->SceneRepaint();
}

void xAnatomicalArticulatorPlacementWidget::Delete() {
    m_landmarks.erase(Selected());
    LoadSelected();
    if (Changed) Changed(m_landmarks, QObject::tr("Delete Landmark"));
}

// A press near a mark takes hold of that mark, whichever kind is selected. Otherwise, Shift adds
// one of the selected kind. The result tells whether the press was used.
bool xAnatomicalArticulatorPlacementWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    constexpr double Near = 3;  // mm
    const auto place = PickHead(x, y, view);
    if (!place || !Selected()) return false;
    for (const auto& [kind, known] : m_landmarks)
        if (distance(known, *place) < Near) m_held = kind;
    // A kind that already has its mark gets no second one: that mark has to be dragged or deleted
    // first.
    m_added = !m_held && keys == TModifierKeys::Shift && !m_landmarks.count(Selected());
    // The new mark is held at once, so the same drag can still correct it.
    if (m_added) m_landmarks[m_held = Selected()] = *place;
    if (!m_held) return false;
    LoadSelected();
    return true;
}

bool xAnatomicalArticulatorPlacementWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!m_held) return false;
    // Where the mouse meets nothing, the mark stays at its last place.
    if (const auto place = PickHead(x, y, view)) m_landmarks[m_held] = *place;
    LoadSelected();
    return true;
}

bool xAnatomicalArticulatorPlacementWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    // Lets go of the mark in the same step as it asks whether there was one, so moves after this
    // no longer drag it.
    if (!std::exchange(m_held, 0)) return false;
    const bool added = std::exchange(m_added, false);
    const int count = static_cast<int>(m_params.Landmark.Items.size());
    // The search starts after the selected kind and wraps round: with four kinds and position 2
    // selected it looks at 3, 0 and 1. If they all have marks, the selection stays.
    for (int step = 1; added && step < count; ++step) {  // on to the next one that is missing
        const int next = (m_params.Landmark.Selected + step) % count;
        if (m_landmarks.count(m_params.Landmark.Items[static_cast<std::size_t>(next)])) continue;
        m_params.SetLandmarkSelectedEmit(next, true);
        break;
    }
    LoadSelected();
    if (Changed) Changed(m_landmarks, added ? QObject::tr("Add Landmark") : QObject::tr("Transform Landmark"));
    return true;
}

void xAnatomicalArticulatorPlacementWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    xWidget::OnViewWidgetEvent(view, event);
    m_actors.OnViewWidgetEvent(view, event);
    m_circles.OnViewWidgetEvent(view, event);
}
