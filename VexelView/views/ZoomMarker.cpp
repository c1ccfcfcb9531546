/*
 * Draws four separate strokes around a point in a 2-D overlay. The constructor lays down eight
 * points and four line cells once; SetPosition then only moves the points, so actor, mapper and
 * cells stay the same. The actor is hidden until Show turns it on.
 */
#include "VexelView/views/ZoomMarker.h"

#include <vtkActor2D.h>
#include <vtkPolyDataMapper2D.h>
#include <vtkProperty2D.h>

#include "VexelView/views/xViewWidgetBase.h"

ZoomMarker::ZoomMarker() : m_actor(vtkSmartPointer<vtkActor2D>::New()), m_points(vtkSmartPointer<vtkPoints>::New()) {
    m_points->SetNumberOfPoints(8);
    vtkNew<vtkCellArray> lines;
    for (vtkIdType i = 0; i < 8; i += 2) lines->InsertNextCell({i, i + 1});
    vtkNew<vtkPolyData> cross;
    cross->SetPoints(m_points);
    cross->SetLines(lines);
    vtkNew<vtkPolyDataMapper2D> mapper;
    mapper->SetInputData(cross);
    m_actor->SetMapper(mapper);
    m_actor->GetProperty()->SetColor(0, 1, 0);
    m_actor->PickableOff();
    m_actor->VisibilityOff();
}

ZoomMarker::~ZoomMarker() = default;
vtkActor2D* ZoomMarker::Actor() const {
    return m_actor;
}

void ZoomMarker::SetPosition(double x, double y) {
    // At a pixel ratio of 1 and x = 100 the right arm runs from 120 to 140, which leaves 20 free
    // on each side of the point.
    const double near = 20 * xViewWidgetParams::sPixelRatio, far = 2 * near;
    const double arms[4][2] = {{0, 1}, {0, -1}, {-1, 0}, {1, 0}};
    for (int i = 0; i < 4; ++i) {
        m_points->SetPoint(2 * i, x + near * arms[i][0], y + near * arms[i][1], 0);
        m_points->SetPoint(2 * i + 1, x + far * arms[i][0], y + far * arms[i][1], 0);
    }
    // SetPoint alone doesn't mark the points as changed, so without this VTK could keep drawing
    // the old place.
    m_points->Modified();
    m_actor->GetProperty()->SetLineWidth(float(xViewWidgetParams::sPixelRatio));
}

void ZoomMarker::Show(bool visible) {
    m_actor->SetVisibility(visible);
}
bool ZoomMarker::IsVisible() const {
    return m_actor->GetVisibility();
}
