/*
 * Measures the cross section of a mesh under the mouse. A move over the 3D view picks an object of
 * the tool's type, cuts it through the picked point, keeps one contour and stores its area and
 * topmost point. Show colours the contour and writes the area from that stored state, so a new
 * minimum can be shown without another cut. A move that finds no section leaves the last result
 * standing.
 */
#include "VexelCAD/tools/review/xSectionAnalysisWidget.h"

#include <vtkCellArray.h>
#include <vtkProperty.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// Of the lines the one that comes nearest to a place.
std::vector<vec3f> Nearest(xPolyData& section, const vec3f& place) {
    // Distances go to the points of a line, not to its segments, and are compared as squares.
    // Without lines the result is empty.
    std::vector<vec3f> found;
    float nearest = 1e30f;
    const auto points = section.Points();
    vtkNew<vtkIdList> ids;
    for (vtkIdType line = 0; line < section.GetLines()->GetNumberOfCells(); ++line) {
        section.GetLines()->GetCellAtId(line, ids);
        float away = 1e30f;
        for (const vtkIdType id : *ids) away = std::min(away, ml::length2(points[id] - place));
        if (away >= nearest) continue;
        nearest = away;
        found.clear();
        for (const vtkIdType id : *ids) found.push_back(points[id]);
    }
    return found;
}

}  // namespace

xSectionAnalysisWidget::xSectionAnalysisWidget(xMeshLabel* object) : xMeshEditWidget(object, false) {
    m_line.Add(m_tube, xColor(0, 1, 0));
    m_parts.Add(m_line, m_label);
    m_params.MinArea.ChangedCallback = [this](float, float) { Show(); };
    SetHint(QObject::tr("Move the mouse over the objects."));
}

bool xSectionAnalysisWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    vec3d place;
    if (!IsObjectAlive() || !view->IsViewMode3D()) return false;
    std::map<vtkActor*, const xMeshLabel*> own;
    for (const auto& object : m_document->GetVisualObjects())
        if (const auto* const mesh = dynamic_cast<const xMeshLabel*>(object.get());
            mesh && mesh->GetType() == m_object->GetType())
            own[mesh->GetActor()] = mesh;
    std::vector<vtkActor*> actors;
    for (const auto& [actor, mesh] : own) actors.push_back(actor);
    const auto picked = own.find(view->Pick(x, y, actors, place));
    if (picked == own.end()) return false;
    const xMeshLabel& object = *picked->second;
    const vec3d up = normalized(vec3d(view->GetCamera()->GetViewUp()));
    // Crossing the direction of view with up gives a plane that holds both of them.
    vec3d across = cross(vec3d(view->GetCamera()->GetDirectionOfProjection()), up), origin;
    const vec3d normal = normalized(across);
    // The mesh is cut in its own coordinates, so the plane goes through the inverse transform,
    // while the world normal is kept for the area.
    object.GetInverseTransform()->TransformNormal(normal.data(), across.data());
    object.GetInverseTransform()->TransformPoint(place.data(), origin.data());
    const xPolyDataPtr section = MakePolyData();
    if (!xMeshLibrary::IntersectionCurve(object.GetMesh(), origin.data(), across.data(), section.get()) ||
        !section->HasPointsLines())
        return false;
    std::vector<vec3f> line = Nearest(*section, vec3f(origin));
    vec3d doubled;
    m_top = place;
    for (vec3f& p : line) object.GetTransform()->TransformPoint(p.data(), p.data());
    // Cross products of neighbouring points, seen from the picked place, add up to twice the area;
    // the last point is joined to the first. A 2 mm square seen from one corner gives 0 + 4 + 4 +
    // 0 = 8, so 4 mm².
    for (std::size_t i = 0; i < line.size(); ++i) {
        doubled += cross(vec3d(line[i]) - place, vec3d(line[(i + 1) % line.size()]) - place);
        if (dot(vec3d(line[i]) - m_top, up) > 0) m_top = vec3d(line[i]);
    }
    m_area = std::abs(dot(doubled, normal)) / 2;
    shapes::SetTube(m_tube, line, false, 0.08);
    Show();
    return true;
}

void xSectionAnalysisWidget::Show() {
    // Before the first section there is nothing to recolour when the minimum changes.
    if (m_area == 0) return;
    const xColor color = m_area < m_params.MinArea.Value ? xColor(1, 0, 0) : xColor(0, 1, 0);
    m_line.Get(0)->GetProperty()->SetColor(color.red, color.green, color.blue);
    m_label.Show({{QString::number(m_area, 'f', 2), m_top, color}});
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xSectionAnalysisWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    if (keys != TModifierKeys::Shift) return false;
    // Two steps up take a minimum of 9 to 9.2 mm².
    m_params.SetMinAreaEmit(m_params.MinArea.Value + static_cast<float>(steps) * 0.1f, true);
    return true;
}
