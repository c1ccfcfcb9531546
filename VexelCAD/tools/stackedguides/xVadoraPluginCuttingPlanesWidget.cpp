/*
 * Translucent copies of one plane stand at given heights along its normal and are built anew
 * whenever the handles move the plane. A change of the handles and a call of SetHeights both end
 * in Follow, which reads the plane's present mesh. The copies thus keep no placement of their own
 * that could drift from the plane's.
 */
#include "VexelCAD/tools/stackedguides/xVadoraPluginCuttingPlanesWidget.h"

#include <vtkPoints.h>
#include <vtkProperty.h>

#include "VexelCAD/document/observers/xDocumentState.h"

xVadoraPluginCuttingPlanesWidget::xVadoraPluginCuttingPlanesWidget(xMeshLabel* plane)
    : m_plane(plane), m_handles(plane) {
    m_handles.SetScaleOptions(0);
    m_handles.OnTransformChanged = [this](vtkTransform*) { Follow(); };
    for (const auto& shape : m_shapes) {
        vtkActor* const actor = m_actors.Add(shape, xColor::Palette(plane->GetType()));
        actor->GetProperty()->SetOpacity(0.25);
    }
    m_parts.Add(m_actors, m_handles);
    SetHint(QObject::tr("Rings turn the plane and cones move it. Click a handle to enter a value."));
}

void xVadoraPluginCuttingPlanesWidget::SetHeights(const std::vector<double>& heights, const ml::vec3d& up) {
    m_heights = heights;
    m_up = up;
    Follow();
}

void xVadoraPluginCuttingPlanesWidget::Follow() {
    const xPolyDataPtr plane = MakePolyData();
    m_plane->GetTransformedMesh(plane.get());
    const auto points = plane->Points();
    // Without a polygon there is no normal to move along, so the copies stay as they were.
    if (!plane->HasPolys()) return;
    const auto& [a, b, c] = plane->Triangles().front();
    ml::vec3d normal = normalized(cross(ml::vec3d(points[b] - points[a]), ml::vec3d(points[c] - points[a])));
    // The winding may give either side; heights count towards m_up.
    if (dot(normal, m_up) < 0) normal = -normal;
    // A slot without a height gets no points and no polygons, which clears a copy left from a
    // longer list. Heights after the fourth aren't drawn.
    for (std::size_t i = 0; i < Most; ++i) {
        vtkNew<vtkPoints> moved;
        if (i < m_heights.size())
            for (const ml::vec3f& p : points) moved->InsertNextPoint((ml::vec3d(p) + normal * m_heights[i]).data());
        m_shapes[i]->SetPoints(moved);
        m_shapes[i]->SetPolys(i < m_heights.size() ? plane->GetPolys() : nullptr);
        m_shapes[i]->Modified();
    }
    xDocument::GetDocumentState()->SceneRefresh();
}
