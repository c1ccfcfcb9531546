#include "VexelView/views/ViewDrawing.h"

#include <vtkActor2D.h>
#include <vtkCellData.h>
#include <vtkPolyDataMapper2D.h>
#include <vtkProperty2D.h>
#include <vtkUnsignedCharArray.h>

#include <QColor>

#include "VexelView/views/xViewWidgetBase.h"

static void Paint(vtkUnsignedCharArray* colors, const QColor& color) {
    const unsigned char rgba[4] = {static_cast<unsigned char>(color.red()), static_cast<unsigned char>(color.green()),
                                   static_cast<unsigned char>(color.blue()), static_cast<unsigned char>(color.alpha())};
    colors->InsertNextTypedTuple(rgba);
}

ViewDrawing::ViewDrawing()
    : m_actor(vtkSmartPointer<vtkActor2D>::New()),
      m_shape(vtkSmartPointer<vtkPolyData>::New()),
      m_points(vtkSmartPointer<vtkPoints>::New()),
      m_lines(vtkSmartPointer<vtkCellArray>::New()),
      m_areas(vtkSmartPointer<vtkCellArray>::New()),
      m_lineColors(vtkSmartPointer<vtkUnsignedCharArray>::New()),
      m_areaColors(vtkSmartPointer<vtkUnsignedCharArray>::New()) {
    m_lineColors->SetNumberOfComponents(4);
    m_areaColors->SetNumberOfComponents(4);
    vtkNew<vtkPolyDataMapper2D> mapper;
    mapper->SetInputData(m_shape);
    mapper->SetScalarModeToUseCellData();
    mapper->SetColorModeToDirectScalars();
    m_actor->SetMapper(mapper);
    m_actor->PickableOff();
}

ViewDrawing::~ViewDrawing() = default;
vtkActor2D* ViewDrawing::Actor() const {
    return m_actor;
}

void ViewDrawing::Clear() {
    m_points->Reset();
    m_lines->Reset();
    m_areas->Reset();
    m_lineColors->Reset();
    m_areaColors->Reset();
}

void ViewDrawing::Line(const DisplayPoint& from, const DisplayPoint& to, const QColor& color) {
    const vtkIdType first = m_points->InsertNextPoint(from.v[0], from.v[1], 0);
    m_lines->InsertNextCell({first, m_points->InsertNextPoint(to.v[0], to.v[1], 0)});
    Paint(m_lineColors, color);
}

void ViewDrawing::Area(std::initializer_list<DisplayPoint> corners, const QColor& color) {
    m_areas->InsertNextCell(int(corners.size()));
    for (const DisplayPoint& corner : corners) {
        m_areas->InsertCellPoint(m_points->InsertNextPoint(corner.v[0], corner.v[1], 0));
    }
    Paint(m_areaColors, color);
}

void ViewDrawing::Show() {
    // Cells are numbered lines first, then areas.
    vtkNew<vtkUnsignedCharArray> colors;
    colors->SetNumberOfComponents(4);
    colors->InsertTuples(0, m_lineColors->GetNumberOfTuples(), 0, m_lineColors);
    colors->InsertTuples(colors->GetNumberOfTuples(), m_areaColors->GetNumberOfTuples(), 0, m_areaColors);
    m_shape->SetPoints(m_points);
    m_shape->SetLines(m_lines);
    m_shape->SetPolys(m_areas);
    m_shape->GetCellData()->SetScalars(colors);
    m_points->Modified();
    m_lines->Modified();
    m_areas->Modified();
    m_shape->Modified();
    m_actor->GetProperty()->SetLineWidth(float(xViewWidgetParams::sPixelRatio));
    m_actor->SetVisibility(m_points->GetNumberOfPoints() > 0);
}
