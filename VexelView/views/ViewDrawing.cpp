#include "VexelView/views/ViewDrawing.h"

#include <vtkActor2D.h>
#include <vtkCellData.h>
#include <vtkPolyDataMapper2D.h>
#include <vtkProperty2D.h>
#include <vtkUnsignedCharArray.h>

#include "VexelView/views/xViewWidgetBase.h"

ViewDrawing::ViewDrawing() : m_actor(vtkSmartPointer<vtkActor2D>::New()), m_mesh(vtkSmartPointer<vtkPolyData>::New()) {
    vtkNew<vtkPolyDataMapper2D> mapper;
    mapper->SetInputData(m_mesh);
    mapper->SetScalarModeToUseCellData();
    mapper->SetColorModeToDirectScalars();
    m_actor->SetMapper(mapper);
    m_actor->PickableOff();
    m_actor->VisibilityOff();
}

ViewDrawing::~ViewDrawing() = default;
vtkActor2D* ViewDrawing::Actor() const {
    return m_actor;
}

void ViewDrawing::Show() {
    if (m_shapes == m_shown) return;
    m_shown = m_shapes;
    vtkNew<vtkPoints> points;
    vtkNew<vtkCellArray> lines, areas;
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetNumberOfComponents(4);
    for (const bool area : {false, true}) {  // cells are numbered lines first
        for (const Shape& shape : m_shapes) {
            if ((shape.Corners.size() > 2) != area) continue;
            vtkCellArray* const cells = area ? areas : lines;
            cells->InsertNextCell(int(shape.Corners.size()));
            for (const DisplayPoint& corner : shape.Corners) {
                cells->InsertCellPoint(points->InsertNextPoint(corner.v[0], corner.v[1], 0));
            }
            colors->InsertNextTuple4(shape.Color.red(), shape.Color.green(), shape.Color.blue(), shape.Color.alpha());
        }
    }
    m_mesh->SetPoints(points);
    m_mesh->SetLines(lines);
    m_mesh->SetPolys(areas);
    m_mesh->GetCellData()->SetScalars(colors);
    m_actor->GetProperty()->SetLineWidth(float(xViewWidgetParams::sPixelRatio));
    m_actor->SetVisibility(!m_shapes.empty());
}
