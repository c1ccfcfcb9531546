/*
 * Fills one vtkPolyData with polyline cells and shows it in two ways: as a tube actor in a
 * renderer, and as 2-D lines painted over slice views. Create3DSpline takes the points as they
 * are, while CreateCPRCurveRepresentation first spaces them evenly and may shift or dash them;
 * both replace what was drawn before. The 2-D lines read points, colour and visibility from the
 * owner when they paint, so they hold no state that could go stale.
 */
#include "VexelView/panorama/TCurveVTK.h"

#include <vtkActor.h>
#include <vtkCellArray.h>
#include <vtkPolyData.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkRenderer.h>
#include <vtkTubeFilter.h>

#include <QPainter>
#include <cmath>

#include "VexelView/views/ViewItem.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xViewWidgetBase.h"

using namespace views;

template <class T>
static vtkSmartPointer<T> Make() {
    return vtkSmartPointer<T>::New();
}

TCurveVTK::TCurveVTK(vtkRenderer* renderer, TObjectType type)
    : m_renderer(renderer),
      m_type(type),
      m_curve(Make<vtkPolyData>()),
      m_tube(Make<vtkTubeFilter>()),
      m_mapper(Make<vtkPolyDataMapper>()),
      m_actor(Make<vtkActor>()) {
    // The filter stays tied to this one object, so a new curve must refill m_curve in place; a
    // replaced pointer would leave the tube on the old data.
    m_tube->SetInputData(m_curve);
    m_tube->SetNumberOfSides(18);
    m_tube->CappingOn();
    m_mapper->SetInputConnection(m_tube->GetOutputPort());
    m_mapper->ScalarVisibilityOff();
    m_actor->SetMapper(m_mapper);
    m_actor->GetProperty()->SetSpecular(1);
    m_actor->GetProperty()->SetSpecularPower(140);
    if (m_renderer && m_type != _BASE_OBJECT) m_renderer->AddActor(m_actor);
}

TCurveVTK::~TCurveVTK() {
    if (m_renderer) m_renderer->RemoveActor(m_actor);
}

vtkActor* TCurveVTK::GetCurveActor() const {
    return m_actor;
}

// What is drawn.

static void SetLines(vtkPolyData& curve, const std::vector<VolumePoint>& points, int dash) {
    vtkNew<vtkPoints> places;
    for (const VolumePoint& p : points) places->InsertNextPoint(p.v);
    vtkNew<vtkCellArray> lines;
    const int count = int(points.size()), run = dash > 2 ? dash : count, gap = dash > 2 ? dash : 0;
    // With 12 points and a dash of 4 the cells hold points 0-3 and 8-11. Points 4-7 stay in the
    // point list but belong to no cell, which makes the gap. Without points the step is 0, but the
    // loop doesn't start.
    for (int start = 0; start < count; start += run + gap) {
        const int end = std::min(count, start + run);
        lines->InsertNextCell(end - start);
        for (int i = start; i < end; ++i) lines->InsertCellPoint(i);
    }
    curve.Initialize();
    curve.SetPoints(places);
    curve.SetLines(lines);
}

void TCurveVTK::Create3DSpline(const std::vector<VolumePoint>& points, double radius) {
    SetLines(*m_curve, points, 0);
    m_tube->SetRadius(radius);
}

/// Points at equal steps along a line.
static std::vector<VolumePoint> Resample(const std::vector<VolumePoint>& points, double length, int count) {
    std::vector<VolumePoint> even(count);
    double passed = 0;
    std::size_t i = 1;
    for (int k = 0; k < count; ++k) {
        // Needs count >= 2, which the caller ensures. A length of 10 with 5 samples gives ways of
        // 0, 2.5, 5, 7.5 and 10.
        const double way = length * k / (count - 1);
        double step = Length(points[i] - points[i - 1]);
        // i and passed only move forward, since the ways grow with k. The last segment is never
        // left, so rounding can't lead beyond the points.
        while (i + 1 < points.size() && passed + step < way) {
            passed += step;
            ++i;
            step = Length(points[i] - points[i - 1]);
        }
        even[k] = points[i - 1] + (points[i] - points[i - 1]) * (step > 0 ? std::min(1.0, (way - passed) / step) : 0);
    }
    return even;
}

void TCurveVTK::CreateCPRCurveRepresentation(const std::vector<VolumePoint>& points, double sampleDistance,
                                             const VolumeVector& up, double offset, int dash) {
    double length = 0;
    for (std::size_t i = 1; i < points.size(); ++i) length += Length(points[i] - points[i - 1]);
    // The samples include both ends, so they lie slightly wider than sampleDistance: a length of
    // 10 at distance 1 gives 10 samples 1.11 apart.
    int count = int(std::ceil(length / sampleDistance));
    // A dash of 4 turns 21 samples into 4 + 8 * 2 = 20: three dashes with two gaps between them. A
    // shorter line still gets one full dash.
    if (dash > 2) count = dash + 2 * dash * (count / (2 * dash));  // the line ends with a dash
    // Also catches empty and single-point input, which Resample couldn't index.
    if (length <= 0 || count < 2) {
        m_curve->Initialize();
        return;
    }
    std::vector<VolumePoint> line = Resample(points, length, count);
    if (offset != 0) {
        // The shifted points go into a copy because each tangent needs the unshifted sample before
        // it.
        std::vector<VolumePoint> moved = line;
        for (int i = 0; i < count; ++i) {
            const VolumeVector tangent = i > 0 ? line[i] - line[i - 1] : line[1] - line[0];
            moved[i] = line[i] + Unit(Cross(tangent, up)) * offset;
        }
        line = std::move(moved);
    }
    SetLines(*m_curve, line, dash);
}

void TCurveVTK::SetCurveColor(const QColor& color, bool visible) {
    m_color = color;
    m_visible = visible;
    m_actor->GetProperty()->SetColor(color.redF(), color.greenF(), color.blueF());
    m_actor->SetVisibility(visible);
}

// Lines over the slices.

/// The curve as a view shows it.
class TCurveVTK::Line : public ViewItem {
public:
    Line(xViewWidgetBase& view, const TCurveVTK& curve) : ViewItem(view), m_view(view), m_curve(curve) {}

    void Paint(QPainter& painter, int height) const override {
        if (!m_curve.m_visible) return;
        painter.setPen(QPen(m_curve.m_color, 1.5 * xViewWidgetParams::sPixelRatio));
        vtkCellArray* const lines = m_curve.m_curve->GetLines();
        vtkNew<vtkIdList> ids;
        for (vtkIdType cell = 0; cell < lines->GetNumberOfCells(); ++cell) {
            lines->GetCellAtId(cell, ids);
            QPolygonF line;
            for (const vtkIdType id : *ids) {
                const DisplayPoint p = m_view.WorldToDisplay(VolumePoint::From(m_curve.m_curve->GetPoint(id)));
                // Display y counts from the bottom, the painter's from the top.
                line << QPointF(p.v[0], height - p.v[1]);
            }
            painter.drawPolyline(line);
        }
    }

private:
    const xViewWidgetBase& m_view;
    const TCurveVTK& m_curve;
};

// An event other than Destroyed on a slice view adds the line, once for each view. The line refers
// to its view, so it has to go when the view does.
void TCurveVTK::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    const bool slice = !Is3DLike(view->GetImageType()) && view->GetImageType() != TImageType::CPR;
    if (event == TViewEvent::Destroyed) {
        m_lines.erase(view);
    } else if (slice && m_type == _CPR_CURVE_OBJECT && !m_lines.count(view)) {
        m_lines[view] = std::make_unique<Line>(*view, *this);
    }
}
