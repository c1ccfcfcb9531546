/*
 * Joins the walls into one half-transparent mesh and shows it together with a distance label.
 * Arrows, drains and teeth are parts with their own input, registered here and filled by whoever
 * holds the tool.
 */
#include "VexelCAD/tools/models/xBoundaryEdgesExtrudeWidget.h"

#include <vtkAppendPolyData.h>
#include <vtkProperty.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/Tubes.h"

xBoundaryEdgesExtrudeWidget::xBoundaryEdgesExtrudeWidget(xMeshLabel*) : xWidget(false) {
    // Seen from the teeth, walls would get hardly any light.
    m_actors.Add(m_walls, xColor(0.75f, 0.72f, 0.65f, 0.5f))->GetProperty()->SetAmbient(0.5);
    m_parts.Add(m_actors, m_labels, m_drains, m_arrows, m_teeth);
}

void xBoundaryEdgesExtrudeWidget::ShowWalls(const std::vector<xPolyDataPtr>& walls, const QString& distance,
                                            const ml::vec3d& place) {
    vtkNew<vtkAppendPolyData> all;
    for (const xPolyDataPtr& wall : walls) all->AddInputData(wall.get());
    shapes::Join(m_walls, all);
    // An empty list takes away the label of an earlier call, so the distance doesn't stay behind
    // when there is none any more.
    m_labels.Show(distance.isEmpty() ? std::vector<ToolLabels::Label>()
                                     : std::vector<ToolLabels::Label>{{distance, place}});
    xDocument::GetDocumentState()->SceneRefresh();
}
