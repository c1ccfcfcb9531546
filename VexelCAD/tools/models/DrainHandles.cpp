/*
 * Draws drain channels and lets the mouse slide or turn one drain's body in the plane through its
 * origin, across up. A press finds the body by a ray, moves add to m_way and m_turned, and the
 * release hands both to Moved. The stored drains stay as Show brought them: Draw applies the
 * movement to a copy each time, so rounding doesn't pile up.
 */
#include "VexelCAD/tools/models/DrainHandles.h"

#include <vtkAppendPolyData.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/ml/turned.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

static vec3d Sight(xViewWidget* view) {
    return normalized(vec3d(view->GetCamera()->GetDirectionOfProjection()));
}

/// Where the mouse is on the bottom. A bottom that is seen from its side has no depth.
static vec3d OnBottom(int x, int y, const DrainHandles::Drain& drain, xViewWidget* view) {
    constexpr double Flattest = 0.1;
    const vec3d sight = Sight(view), at = view->DisplayToWorld(x, y, &drain.origin);
    // The mouse place is slid along the sight until it meets the plane. Seen from straight above,
    // steep is -1; a place 2 above the plane then goes 2 along the sight. As steep nears 0 that
    // distance would grow without bound, so below 0.1 the place is dropped along up instead.
    const double steep = dot(sight, drain.up), above = dot(at - drain.origin, drain.up);
    return std::abs(steep) < Flattest ? at - drain.up * above : at - sight * (above / steep);
}

DrainHandles::DrainHandles() {
    m_actors.Add(m_bodies, xColor(0.2f, 0.6f, 0.9f, 0.5f));
}

void DrainHandles::Show(std::vector<Drain> drains) {
    m_drains = std::move(drains);
    m_held.reset();
    Draw();
}

void DrainHandles::Draw() {
    vtkNew<vtkAppendPolyData> all;
    std::vector<xPolyDataPtr> moved;
    for (std::size_t i = 0; i < m_drains.size(); ++i) {
        const Drain& drain = m_drains[i];
        xPolyDataPtr& body = moved.emplace_back(MakePolyData());
        body->DeepCopy(drain.body.get());
        // Without a held drain this comparison is false for each index. The held one is turned
        // about its own origin first and then shifted, so the two don't mix.
        if (i == m_held)
            for (ml::vec3f& p : body->Points())
                p = ml::vec3f(drain.origin + m_way + ml::turned(vec3d(p) - drain.origin, drain.up, m_turned));
        all->AddInputData(body.get());
    }
    shapes::Join(m_bodies, all);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool DrainHandles::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    constexpr double Far = 500;
    m_held.reset();
    m_way = {};
    m_turned = 0;
    if (!view->IsViewMode3D()) return false;
    for (std::size_t i = 0; i < m_drains.size() && !m_held; ++i) {
        // The ray starts 500 before the mouse place, so that it meets the body from outside. The
        // first drain in the list that is hit is taken, not the one nearest to the viewer.
        const vec3d sight = Sight(view), at = view->DisplayToWorld(x, y, &m_drains[i].origin);
        if (m_drains[i].body->polygon_tree()->first_hit({at - sight * Far, sight})) m_held = i;
    }
    if (m_held) m_last = OnBottom(x, y, m_drains[*m_held], view);
    return m_held.has_value();
}

bool DrainHandles::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!m_held) return false;
    const Drain& drain = m_drains[*m_held];
    const vec3d now = OnBottom(x, y, drain, view);
    if (keys == TModifierKeys::Control) {
        // Both arms start at the origin as it has been moved so far. With up (0, 0, 1), going from
        // (1, 0, 0) to (0, 1, 0) adds a quarter turn, and going back takes it off again.
        const vec3d a = m_last - drain.origin - m_way, b = now - drain.origin - m_way;
        m_turned += std::atan2(dot(cross(a, b), drain.up), dot(a, b));
    } else {
        m_way += now - m_last;
    }
    // Kept in both branches, so that pressing or letting go of Control during a drag makes no
    // jump.
    m_last = now;
    Draw();
    return true;
}

bool DrainHandles::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    const auto held = std::exchange(m_held, std::nullopt);
    if (held && (length(m_way) > 0 || m_turned != 0) && Moved) Moved(m_drains[*held].jaw, m_way, m_turned);
    return held.has_value();
}
