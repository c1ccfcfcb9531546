#pragma once

#include <QObject>

#include "VexelCAD/document/xMeasures.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"

class xViewWidget;

/// Balls around the places that were clicked, and a line from one to the next.
void SetMeasureShape(vtkPolyData* shape, const xMeasure& measure);

/// What is written beside it.
ToolLabels::Label MeasureLabel(const xMeasure& measure);

/// Draws the document's measurements into the space view, over whatever lies before them. The view outlives it.
class MeasuresInView : public QObject {
public:
    MeasuresInView(xViewWidget& space, QObject* parent);
    ~MeasuresInView() override;

private:
    void Update();

    xViewWidget& m_space;
    std::vector<vtkSmartPointer<vtkPolyData>> m_shapes;
    ToolActors m_actors{TRenderingLayer::Overlay};
    ToolLabels m_labels;
};
