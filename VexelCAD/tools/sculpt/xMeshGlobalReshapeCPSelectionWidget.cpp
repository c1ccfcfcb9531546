/*
 * Shows the control points of the selected meshes' cages as balls and lets the mouse drag one of
 * them in the 3D view. LoadCages rebuilds the list of cages, Find picks the ball under the mouse,
 * and Show draws the result, with the picked ball in its own colour. A drag runs from BeginMove
 * through Move to EndMove on one cage. In between, m_hovered holds indices into m_cages, so both
 * have to stay as they are until the drag ends.
 */
#include "VexelCAD/tools/sculpt/xMeshGlobalReshapeCPSelectionWidget.h"

#include <vtkRegularPolygonSource.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

namespace {

constexpr double BallRadius = 0.5;
const xColor pointColor(1, 0.62f, 0.1f), hoverColor(0.2f, 0.9f, 0.3f);

/// Where the mouse is, at the depth of a place.
vec3d Beside(int x, int y, const xViewWidget* view, const vec3d& place) {
    return view->DisplayToWorld(x, y, &place);
}

}  // namespace

xMeshGlobalReshapeCPSelectionWidget::xMeshGlobalReshapeCPSelectionWidget() {
    m_parts.Add(m_actors);
    m_actors.Add(m_balls, pointColor);
    m_actors.Add(m_active, hoverColor);
    xColor disc = pointColor;
    disc.alpha = 0.5f;
    m_actors.Add(m_disc, disc);
    LoadCages();
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xMeshGlobalReshapeCPSelectionWidget::~xMeshGlobalReshapeCPSelectionWidget() {
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Unregister(this);
    // A widget that goes in the middle of a drag still closes the move that OnMouseLeftBeginDrag
    // opened.
    if (m_dragging) m_cages[m_hovered.cage]->EndMove();
}

void xMeshGlobalReshapeCPSelectionWidget::OnObjectsPropertyChange(IxObjectsChangeEvent*, xVisualObject*,
                                                                  TVisualObjectProperty property) {
    // The lock decides whether a mesh gets a cage, and a new mesh can put an existing cage out of
    // date. Other properties have no bearing on the list.
    if (property == TVisualObjectProperty::Locked || property == TVisualObjectProperty::Mesh) LoadCages();
}

/// Cages that still fit stay, with what has been done to them.
void xMeshGlobalReshapeCPSelectionWidget::LoadCages() {
    // A new list would leave m_hovered pointing at another cage or past the end. Cages that go out
    // of date meanwhile are noticed by the first mouse move after the drag.
    if (m_dragging) return;
    std::vector<std::shared_ptr<ControlCage>> cages;
    for (xVisualObject* const object : m_document->GetSelection().GetEntries()) {
        if (m_document->GetVisualObjectIndex(object) < 0) continue;
        auto* const mesh = dynamic_cast<xMeshLabel*>(object);
        if (!mesh || mesh->GetLocked() || !mesh->GetMesh()->HasPointsPolys()) continue;
        const auto old = std::find_if(m_cages.begin(), m_cages.end(),
                                      [&](const auto& cage) { return cage->GetObject() == mesh && cage->IsCurrent(); });
        cages.push_back(old == m_cages.end() ? std::make_shared<ControlCage>(mesh) : *old);
    }
    m_cages = std::move(cages);
    // The old indices mean nothing in the new list, so nothing is hovered until the mouse moves
    // again.
    m_hovered = {};
    Show(nullptr);
}

xMeshGlobalReshapeCPSelectionWidget::Under xMeshGlobalReshapeCPSelectionWidget::Find(int x, int y,
                                                                                     const xViewWidget* view) const {
    Under found;
    // Starting at the radius leaves out points farther away than 0.5. With distances 0.4 and then
    // 0.3 the second point wins; of equal ones, the later.
    double nearest = BallRadius;
    for (std::size_t cage = 0; cage < m_cages.size(); ++cage) {
        const auto points = m_cages[cage]->GetPoints();
        for (std::size_t i = 0; i < points.size(); ++i) {
            // The mouse is placed anew at the depth of each point, so the distance is measured
            // across the view and depth plays no part in the choice.
            const double away = distance(Beside(x, y, view, points[i]), points[i]);
            if (away > nearest) continue;
            nearest = away;
            found = {static_cast<int>(cage), static_cast<int>(i)};
        }
    }
    return found;
}

void xMeshGlobalReshapeCPSelectionWidget::Show(const xViewWidget* view) {
    std::vector<vec3d> balls, active;
    for (std::size_t cage = 0; cage < m_cages.size(); ++cage) {
        const auto points = m_cages[cage]->GetPoints();
        for (std::size_t i = 0; i < points.size(); ++i)
            (m_hovered == Under{static_cast<int>(cage), static_cast<int>(i)} ? active : balls).push_back(points[i]);
    }
    shapes::SetBalls(m_balls, balls, BallRadius);
    shapes::SetBalls(m_active, active, BallRadius);
    // Emptied first, so that no disc remains when nothing is hovered or no view is given.
    m_disc->Initialize();
    if (!active.empty() && view) {
        vtkNew<vtkRegularPolygonSource> disc;
        disc->SetNumberOfSides(100);
        disc->SetRadius(2 * BallRadius);
        disc->SetCenter(active[0].data());
        // Turned along the view direction, the disc faces the viewer and shows as a ring of radius
        // 1 around the ball of 0.5.
        disc->SetNormal(view->GetCamera()->GetDirectionOfProjection());
        disc->GeneratePolylineOff();
        disc->Update();
        m_disc->ShallowCopy(disc->GetOutput());
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xMeshGlobalReshapeCPSelectionWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    if (!view->IsViewMode3D()) return false;
    if (m_dragging) {
        const vec3d now = Beside(x, y, view, m_last);
        // Only the way since the last event is passed on; m_last then moves along, so the parts
        // add up to the whole drag.
        m_cages[m_hovered.cage]->Move(m_hovered.point, now - m_last);
        m_last = now;
        Show(view);
        return true;
    }
    if (std::any_of(m_cages.begin(), m_cages.end(), [](const auto& cage) { return !cage->IsCurrent(); })) LoadCages();
    const Under found = Find(x, y, view);
    if (found == m_hovered) return false;
    m_hovered = found;
    Show(view);
    return false;
}

bool xMeshGlobalReshapeCPSelectionWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (keys != TModifierKeys::None || !view->IsViewMode3D()) return false;
    // Brings the hover up to date for the place of the press, and reloads outdated cages, before
    // m_hovered is relied on.
    OnMouseMove(x, y, x, y, keys, view);
    if (m_hovered.point < 0) return false;
    // Keeps the mouse's position, not the ball's centre: a ball gripped 0.2 beside its centre
    // stays 0.2 beside the mouse and does not jump.
    m_last = Beside(x, y, view, m_cages[m_hovered.cage]->GetPoints()[m_hovered.point]);
    m_cages[m_hovered.cage]->BeginMove();
    m_dragging = true;
    return true;
}

bool xMeshGlobalReshapeCPSelectionWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // Cleared before OnMouseMove below, which would otherwise go on moving the point instead of
    // looking for a new hover.
    if (!std::exchange(m_dragging, false)) return false;
    m_cages[m_hovered.cage]->EndMove();
    OnMouseMove(x, y, x, y, keys, view);
    return false;
}

void xMeshGlobalReshapeCPSelectionWidget::OnLeave(xViewWidget* view) {
    if (m_dragging || m_hovered == Under{}) return;
    m_hovered = {};
    Show(view);
}
