#include "VexelCAD/tools/repair/SplineHandles.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/document/drawing/xGlobalSettings.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/splines/SampleSpline.h"
#include "VexelCAD/tools/base/MoveSign.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double pointRadius = 0.4, curveRadius = 0.15;
/// How far from the mouse a handle may be, in pixels before scaling.
constexpr double reach = 8;
constexpr int samplesPerPiece = 20;
const xColor hoverColor = xGlobalSettings::CurveEditHoverColor, selectedColor(1, 1, 0);
constexpr auto ShiftAlt = TModifierKeys(static_cast<int>(TModifierKeys::Shift) + static_cast<int>(TModifierKeys::Alt));

}  // namespace

class SplineHandles::Undo : public xWidgetUndo {
public:
    Undo(SplineHandles* handles, std::vector<vec3d> points) : m_handles(handles), m_points(std::move(points)) {}
    void OnUndo() override {
        std::vector<vec3d> now = m_handles->m_points;
        m_handles->SetPoints(std::move(m_points));
        m_points = std::move(now);
        if (m_handles->Released) m_handles->Released();
    }
    void OnRedo() override { OnUndo(); }

private:
    SplineHandles* m_handles;
    std::vector<vec3d> m_points;
};

SplineHandles::SplineHandles(xUndo* owner, bool closed, const xColor& color) : m_owner(owner), m_closed(closed) {
    m_actors.Add(m_balls, color);
    m_actors.Add(m_activeBall, hoverColor);
    m_actors.Add(m_tube, color);
    m_actors.Add(m_sign, hoverColor);
    m_actors.Add(m_chosen, selectedColor);
}

void SplineHandles::SetPoints(std::vector<vec3d> points) {
    if (points.size() != m_points.size()) m_selected.clear();
    m_points = std::move(points);
    m_active = -1;
    m_dragging = false;  // the hand may hold a point that is gone
    Update();
}

void SplineHandles::Restart(std::vector<vec3d> points) {
    xDocument::GetUndoManager()->Remove<Undo>(false, true);
    SetPoints(std::move(points));
}

void SplineHandles::SetRoundEdges(bool round) {
    m_round = round;
    Update();
}

std::vector<vec3f> SplineHandles::Sample(int count) const {
    if (m_points.size() < 2 || count < 2) return {};
    vtkNew<vtkPoints> control, fine, even;
    for (const vec3d& p : m_points) control->InsertNextPoint(p.data());
    const int pieces = static_cast<int>(m_points.size()) - !m_closed;
    xMeshLibrary::SampleSpline(control, std::max(samplesPerPiece * pieces, 2 * count), fine, m_closed,
                               m_round ? SplineCardinal : SplineKochanek, true, false);
    fine->InsertNextPoint(m_points[m_closed ? 0 : m_points.size() - 1].data());
    xMeshLibrary::SamplePolyLine(fine, count + m_closed, even, false);
    std::vector<vec3f> line;
    for (int i = 0; i < count; ++i) line.emplace_back(vec3d(even->GetPoint(i)));
    return line;
}

SplineHandles::Under SplineHandles::Find(int x, int y, xViewWidget* view) const {
    Under under;
    double nearest = reach * view->GetPixelRatio();
    const auto distance = [&](const vec3d& p) {
        const vec3d at = view->WorldToDisplay(p);
        return std::hypot(at.x - x, at.y - y);
    };
    for (std::size_t i = 0; i < m_points.size(); ++i)
        if (const double d = distance(m_points[i]); d <= nearest) {
            nearest = d;
            under.point = static_cast<int>(i);
        }
    if (under.point >= 0) return under;
    std::size_t place = m_line.size();
    for (std::size_t i = 0; i < m_line.size(); ++i)
        if (const double d = distance(vec3d(m_line[i])); d <= nearest) {
            nearest = d;
            place = i;
        }
    if (place == m_line.size()) return under;
    under.place = vec3d(m_line[place]);
    // The control points come along the line in their order; the last one at or before the place begins the piece.
    std::size_t from = 0;
    under.piece = 0;
    for (std::size_t i = 1; i < m_points.size(); ++i) {
        const auto closest = std::min_element(
            m_line.begin() + static_cast<std::ptrdiff_t>(from), m_line.end(), [&](const vec3f& a, const vec3f& b) {
                return length(vec3d(a) - m_points[i]) < length(vec3d(b) - m_points[i]);
            });
        from = closest - m_line.begin();
        if (from <= place) under.piece = static_cast<int>(i);
    }
    if (!m_closed) under.piece = std::min(under.piece, static_cast<int>(m_points.size()) - 2);
    return under;
}

vec3d SplineHandles::Follow(const vec3d& from, int x, int y, bool free, xViewWidget* view) const {
    const vec3d under = view->DisplayToWorld(x, y, &from);
    if (free || !m_normal) return under;
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection())), n = *m_normal;
    const double across = dot(look, n);
    if (std::abs(across) > std::sqrt(0.5)) return under + look * (dot(from - under, n) / across);
    // The place on the normal's line that the line of sight passes most closely.
    const vec3d way = under - from;
    return from + n * ((dot(way, n) - across * dot(way, look)) / (1 - across * across));
}

std::vector<vec3d> SplineHandles::Ways(xViewWidget* view) const {
    const vec3d look = normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
    const vec3d up = normalized(vec3d(view->GetCamera()->GetViewUp()));
    if (!m_normal || Place) return {up, -up, cross(look, up), cross(up, look)};
    const vec3d& n = *m_normal;
    if (std::abs(dot(look, n)) <= std::sqrt(0.5)) return {n, -n};
    const vec3d across = normalized(cross(n, up)), along = cross(n, across);
    return {across, -across, along, -along};
}

void SplineHandles::Highlight(int point, xViewWidget* view) {
    if (m_active == point) return;
    m_active = point;
    m_ways = point < 0 ? std::vector<vec3d>() : Ways(view);
    Update();
}

void SplineHandles::OnLeave(xViewWidget* view) {
    if (!m_dragging) Highlight(-1, view);
}

bool SplineHandles::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || m_points.empty()) return false;
    if (!m_dragging) {
        const Under under = Find(x, y, view);
        Highlight(under.point, view);
        return under.point >= 0 || under.piece >= 0;
    }
    if (m_grabbed) {
        const vec3d to = Follow(*m_grabbed, x, y, keys == TModifierKeys::Shift, view);
        for (vec3d& p : m_points) p += to - *m_grabbed;
        m_grabbed = to;
        Update();
        if (Changed) Changed();
        return true;
    }
    const auto place =
        Place ? Place(m_active, x, y, view) : Follow(m_points[m_active], x, y, keys == TModifierKeys::Shift, view);
    if (place) {
        const vec3d way = *place - m_points[m_active];
        m_points[m_active] = *place;
        if (!Place)
            for (const int other : m_selected)
                if (other != m_active) m_points[other] += way;
    }
    Update();
    if (Changed) Changed();
    return true;
}

bool SplineHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!view->IsViewMode3D() || m_points.empty()) return false;
    const Under under = Find(x, y, view);
    if (under.point < 0 && under.piece < 0) return false;
    if (keys == ShiftAlt) {
        if (under.point >= 0 && !m_selected.insert(under.point).second) m_selected.erase(under.point);
        Update();
        return true;
    }
    m_before = m_points;
    m_active = under.point;
    m_dragging = true;
    m_grabbed.reset();
    if (keys == TModifierKeys::Control && under.point < 0 && !Place) {
        m_grabbed = under.place;
    } else if (keys == TModifierKeys::Control) {
        if (under.point >= 0 && std::ssize(m_points) > (m_closed ? 3 : 2)) {
            m_points.erase(m_points.begin() + under.point);
            m_selected.clear();
        }
        m_active = -1;
        EndEdit();
    } else if (under.point < 0) {
        m_active = under.piece + 1;
        m_points.insert(m_points.begin() + m_active, under.place);
        m_selected.clear();
        Update();
    }
    return true;
}

void SplineHandles::Extend(const vec3d& place) {
    m_before = m_points;
    m_dragging = true;
    const bool before = m_points.size() > 1 && length(place - m_points.front()) < length(place - m_points.back());
    m_points.insert(before ? m_points.begin() : m_points.end(), place);
    m_selected.clear();
    EndEdit();
}

void SplineHandles::Clear() {
    m_before = std::exchange(m_points, {});
    m_selected.clear();
    m_active = -1;
    m_dragging = true;
    EndEdit();
}

bool SplineHandles::EndEdit() {
    if (!std::exchange(m_dragging, false)) return false;
    Update();
    const bool same = m_before.size() == m_points.size() &&
                      std::equal(m_before.begin(), m_before.end(), m_points.begin(),
                                 [](const vec3d& a, const vec3d& b) { return length(a - b) == 0; });
    if (same) return true;
    xDocument::GetUndoManager()->PushPop(m_owner, std::make_unique<Undo>(this, std::move(m_before)),
                                         QObject::tr("Points Modified"), TUndoEvent::Refresh);
    if (Changed) Changed();
    if (Released) Released();
    return true;
}

void SplineHandles::Update() {
    m_line = Sample(samplesPerPiece * static_cast<int>(m_points.size()));
    shapes::SetBalls(m_balls, m_points, pointRadius);
    shapes::SetBalls(m_activeBall, m_active < 0 ? std::vector<vec3d>() : std::vector{m_points[m_active]},
                     1.15 * pointRadius);
    std::vector<vec3d> chosen;
    for (const int point : m_selected) chosen.push_back(m_points[point]);
    shapes::SetBalls(m_chosen, chosen, 1.1 * pointRadius);
    shapes::SetTube(m_tube, m_line, m_closed, curveRadius);
    if (m_active < 0) m_ways.clear();
    shapes::SetMoveSign(m_sign, m_active < 0 ? vec3d() : m_points[m_active], m_ways, pointRadius);
    xDocument::GetDocumentState()->SceneRefresh();
}
