/*
 * Lays the holes of several patterns over a surface as red tubes with white faces, and lets a drag
 * shift or turn them all together. SetLayout recomputes the holes and redraws them whenever the
 * layout changes. A drag keeps in m_held the pattern and the flat place under the mouse; each move
 * turns the step between two such places into a new layout, measured in the flat coordinates of
 * the patch and not in space.
 */
#include "VexelCAD/tools/bones/xMeshPatternWidget.h"

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

xMeshPatternWidget::xMeshPatternWidget(const xMeshLabel* surface, std::vector<xMeshPattern> patterns,
                                       const xMeshPattern::Layout& layout)
    : xWidget(false), m_surface(surface), m_patterns(std::move(patterns)) {
    m_actors.Add(m_outlines, xColor(1, 0, 0));
    m_actors.Add(m_fills, xColor(1, 1, 1));
    for (const xMeshPattern& pattern : m_patterns) {
        const xMeshLabel patch("", TCADObjectType::Generic, -1, pattern.GetPatch().GetMesh());
        // The overlays stand in the order of the patterns, so that SetLayout can use one index for
        // both.
        m_borders.push_back(std::make_unique<AreaOverlay>(&patch, xColor(1, 0, 0, 0.5f)));
    }
    // Comes after the loop, because it shows an overlay for each pattern.
    SetLayout(layout);
}

void xMeshPatternWidget::SetLayout(const xMeshPattern::Layout& layout) {
    constexpr double Thickness = 0.08;
    constexpr float Above = 0.2f;  // the surface, which isn't flat there
    m_layout = layout;
    m_holes.clear();
    for (const xMeshPattern& pattern : m_patterns)
        for (GraftHole& hole : pattern.GetHoles(layout)) m_holes.push_back(std::move(hole));
    std::vector<std::vector<vec3f>> lines;
    std::vector<vec3f> points;
    std::vector<ml::triangle_ids> triangles;
    for (const GraftHole& hole : m_holes) {
        lines.push_back(hole.outline);
        std::vector<std::array<int, 3>> inside;
        ml::geom::triangulate_polygon(hole.outline, inside);
        const auto first = static_cast<long long>(points.size());
        // Corners count from the start of their own outline, so they move on by the points stored
        // before it: after an outline of 12 points, corner 3 of the next becomes 15.
        for (const auto& [a, b, c] : inside) triangles.push_back({first + a, first + b, first + c});
        for (const vec3f& p : hole.outline) points.push_back(p + hole.out * Above);
    }
    shapes::SetTubes(m_outlines, lines, true, Thickness);
    m_fills->ShallowCopy(MakeMesh(points, triangles).get());
    for (std::size_t i = 0; i < m_patterns.size(); ++i) {
        std::vector<float> beyond = m_patterns[i].GetPatch().GetToBorder();
        // Zero now lies at the boundary distance: with a distance of 2, a point 1.5 from the
        // border gets -0.5.
        for (float& distance : beyond) distance -= layout.boundaryDistance;
        m_borders[i]->Show(beyond);
    }
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshPatternWidget::OnViewWidgetEvent(xView* view, TViewEvent event) {
    m_actors.OnViewWidgetEvent(view, event);
    for (const auto& border : m_borders) border->OnViewWidgetEvent(view, event);
}

std::optional<xMeshPatternWidget::Held> xMeshPatternWidget::Under(int x, int y, xViewWidget* view) const {
    constexpr float Beside = 0.5f;
    vec3d place;
    if (!view->IsViewMode3D() || !view->Pick(x, y, {m_surface->GetActor()}, place)) return {};
    for (std::size_t i = 0; i < m_patterns.size(); ++i) {
        const FlatPatch& patch = m_patterns[i].GetPatch();
        // The search takes a squared distance. Where two patterns are near enough, the first in
        // the list wins.
        if (patch.GetMesh()->polygon_tree()->closest(vec3f(place), Beside * Beside))
            return Held{i, patch.Find(vec3f(place)).flat};
    }
    return {};
}

bool xMeshPatternWidget::OnMouseMove(int x, int y, int, int, TModifierKeys keys, xViewWidget* view) {
    if (!m_held) return false;
    const auto now = Under(x, y, view);
    // Flat places on different patches can't be compared. The drag stays alive, and goes on from
    // the last good place once the mouse is back on its pattern.
    if (!now || now->pattern != m_held->pattern) return true;
    const FlatPatch::Flat from = std::exchange(m_held, now)->place, to = now->place;
    const FlatPatch::Flat middle = m_patterns[now->pattern].GetPatch().GetMiddle();
    const auto angle = [&](const FlatPatch::Flat& at) {
        // The angle is taken around the middle of the patch as it is shifted now.
        return std::atan2(at[1] - middle[1] - m_layout.shift[1], at[0] - middle[0] - m_layout.shift[0]);
    };
    xMeshPattern::Layout layout = m_layout;
    if (keys == TModifierKeys::Control)
        layout.turn += angle(to) - angle(from);
    else
        layout.shift = {layout.shift[0] + to[0] - from[0], layout.shift[1] + to[1] - from[1]};
    SetLayout(layout);
    return true;
}

bool xMeshPatternWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys, xViewWidget* view) {
    m_held = Under(x, y, view);
    return m_held.has_value();
}

bool xMeshPatternWidget::OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) {
    return std::exchange(m_held, std::nullopt).has_value();
}
