/*
 * Mirrors the document's measurements into one view as balls, tubes and labels. Construction and
 * each change event from the document run the same rebuild, which fills a pool of shapes and
 * actors by position. Slot i therefore belongs to the i-th shown measurement of that moment, not
 * to a fixed one.
 */
#include "VexelCAD/tools/measures/MeasuresInView.h"

#include <vtkAppendPolyData.h>
#include <vtkProperty.h>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

void SetMeasureShape(vtkPolyData* shape, const xMeasure& measure) {
    constexpr double Ball = 0.4, Line = 0.12;  // mm
    std::vector<ml::vec3f> line = measure.points;
    // Clicks V, A, B become A, V, B, so that one open tube runs along both arms. The swap touches
    // the copy, not the measurement.
    if (measure.type == xMeasure::Angle && line.size() > 1) std::swap(line[0], line[1]);  // both arms meet at the first
    vtkNew<vtkPolyData> balls, tube;
    shapes::SetBalls(balls, {line.begin(), line.end()}, Ball);
    shapes::SetTube(tube, line, false, Line);
    vtkNew<vtkAppendPolyData> both;
    both->AddInputData(balls);
    both->AddInputData(tube);
    shapes::Join(shape, both);
}

ToolLabels::Label MeasureLabel(const xMeasure& measure) {
    return {measure.GetText(), ml::vec3d(measure.annotationPoint.data()), measure.color};
}

MeasuresInView::MeasuresInView(xViewWidget& space, QObject* parent) : QObject(parent), m_space(space) {
    xDocument::GetDocumentState()->RegisterLambda(this, [this](void*, xMeasures::Event) { Update(); });
    Update();
}

MeasuresInView::~MeasuresInView() {
    // The registered lambda holds `this`, so it must go before the object does. The state may be
    // null by then.
    if (const auto& state = xDocument::GetDocumentState()) state->UnregisterLambda(this);
}

void MeasuresInView::Update() {
    std::vector<const xMeasure*> shown;
    for (const xMeasure& measure : xMeasures::GetAll())
        if (measure.visible && measure.IsFinalized()) shown.push_back(&measure);
    // The pool grows and never shrinks. With five slots and three measurements, slots 3 and 4 are
    // hidden below and kept for later.
    while (m_shapes.size() < shown.size())
        m_actors.Add(m_shapes.emplace_back(vtkSmartPointer<vtkPolyData>::New()), xColor(1, 1, 1));
    std::vector<ToolLabels::Label> labels;
    for (std::size_t i = 0; i < m_shapes.size(); ++i) {
        m_actors.Get(i)->SetVisibility(i < shown.size());
        if (i >= shown.size()) continue;
        const xMeasure& measure = *shown[i];
        SetMeasureShape(m_shapes[i], measure);
        m_actors.Get(i)->GetProperty()->SetColor(measure.color.red, measure.color.green, measure.color.blue);
        labels.push_back(MeasureLabel(measure));
    }
    m_labels.Show(labels);
    m_actors.OnViewWidgetEvent(&m_space, TViewEvent::Repaint);
    m_labels.OnViewWidgetEvent(&m_space, TViewEvent::Repaint);
    m_space.Refresh();
}
