/*
 * Draws the dimensions of a sleeve into a renderer: lines and arrowheads in one actor, each number
 * in a follower that turns to the camera. The constructor does all the work. It collects the lines
 * in a Drawing, places a label beside each and adds the props to the renderer; the destructor
 * takes the same props out again. Geometry stays in millimetres until the scales and positions of
 * the actors bring it into the view.
 */
#include "VexelView/report/xSleeveAnnotation.h"

#include <vtkActor.h>
#include <vtkCellArray.h>
#include <vtkFollower.h>
#include <vtkPoints.h>
#include <vtkPolyData.h>
#include <vtkPolyDataMapper.h>
#include <vtkProperty.h>
#include <vtkRenderer.h>
#include <vtkVectorText.h>

#include <QPointF>
#include <algorithm>
#include <cmath>

#include "VexelView/items/TImplant.h"
#include "VexelView/report/SleeveDimensions.h"

namespace {

constexpr double kText = 1.4;                      // height of the letters in mm
constexpr double kArrow = 1.2, kArrowWidth = 0.4;  // mm
constexpr double kGap = 0.5;                       // mm between a line and its text

/// Lines and arrowheads of all dimensions, in the plane of the drawing.
class Drawing {
public:
    void Line(QPointF a, QPointF b) { Cell(*m_lines, {a, b}); }
    // `along` has to be a unit vector and points from the tip to the base. The head is 1.2 mm long
    // and 0.8 mm wide, since kArrowWidth goes to both sides.
    void Arrow(QPointF tip, QPointF along) {
        const QPointF side(-along.y(), along.x()), base = tip + along * kArrow;
        Cell(*m_heads, {tip, base + side * kArrowWidth, base - side * kArrowWidth});
    }
    vtkSmartPointer<vtkPolyData> Shape() const {
        auto shape = vtkSmartPointer<vtkPolyData>::New();
        shape->SetPoints(m_points);
        shape->SetLines(m_lines);
        shape->SetPolys(m_heads);
        return shape;
    }

private:
    void Cell(vtkCellArray& cells, std::initializer_list<QPointF> corners) {
        cells.InsertNextCell(int(corners.size()));
        // A camera that looks along x with z up has -y at its right, so the drawing's x becomes -y
        // and its y becomes z.
        for (const QPointF& p : corners) cells.InsertCellPoint(m_points->InsertNextPoint(0, -p.x(), p.y()));
    }
    vtkNew<vtkPoints> m_points;
    vtkNew<vtkCellArray> m_lines, m_heads;
};

vtkSmartPointer<vtkActor> Shown(vtkSmartPointer<vtkActor> actor, vtkPolyData* shape, double grey) {
    vtkNew<vtkPolyDataMapper> mapper;
    mapper->SetInputData(shape);
    actor->SetMapper(mapper);
    actor->GetProperty()->SetColor(grey, grey, grey);
    actor->GetProperty()->LightingOff();
    actor->PickableOff();
    return actor;
}

/// Letters that stand around the origin. A diameter has its sign, which the font lacks, before the number.
vtkSmartPointer<vtkPolyData> Letters(const SleeveDimension& dimension) {
    vtkNew<vtkVectorText> text;
    const QString number = QString::number(dimension.Mm, 'f', 2);
    text->SetText((dimension.Diameter ? "O " + number : number).toLatin1().constData());
    text->Update();
    auto shape = vtkSmartPointer<vtkPolyData>::New();
    shape->DeepCopy(text->GetOutput());
    if (dimension.Diameter) {
        const double stroke[4][2] = {{0.02, -0.12}, {0.10, -0.12}, {0.82, 1.02}, {0.74, 1.02}};  // across the O
        vtkIdType corners[4];
        for (int i = 0; i < 4; ++i) corners[i] = shape->GetPoints()->InsertNextPoint(stroke[i][0], stroke[i][1], 0);
        shape->GetPolys()->InsertNextCell(4, corners);
    }
    double box[6];
    // Inserting points doesn't mark them as changed, so older bounds could pass for current ones.
    shape->GetPoints()->Modified();
    shape->ComputeBounds();
    shape->GetBounds(box);
    for (vtkIdType i = 0; i < shape->GetNumberOfPoints(); ++i) {
        const double* const p = shape->GetPoint(i);
        // A follower turns about its origin, so the middle goes there: in a box from 0 to 4, x = 3
        // becomes 1.
        const double middle[3] = {p[0] - (box[0] + box[1]) / 2, p[1] - (box[2] + box[3]) / 2, 0};
        shape->GetPoints()->SetPoint(i, middle);
    }
    shape->ComputeBounds();
    return shape;
}

double Size(QPointF v) {
    return std::hypot(v.x(), v.y());
}

}  // namespace

xSleeveAnnotation::xSleeveAnnotation(const TImplant& implant, double unitsPerMm, vtkRenderer& renderer)
    : m_renderer(&renderer) {
    const std::vector<SleeveDimension> dimensions = DimensionsOf(implant, unitsPerMm);
    double widest = 0;
    for (const SleeveDimension& each : dimensions) widest = std::max(widest, std::abs(each.From.x()));
    double place[3] = {-(widest + 2) * unitsPerMm, 0, 0};  // before everything that it measures
    Drawing drawing;
    for (const SleeveDimension& each : dimensions) {
        const QPointF way = each.To - each.From;
        const double length = Size(way);
        if (length < 1e-6) continue;
        // The dimension line runs parallel to what it measures: From (0, 0), To (0, 5), Off (1, 0)
        // and Distance 3 give a = (3, 0) and b = (3, 5).
        const QPointF along = way / length, off = each.Off * each.Distance, a = each.From + off, b = each.To + off;
        // A short line has its arrows outside, pointing at it.
        const bool narrow = length < 3 * kArrow;
        drawing.Arrow(a, narrow ? -along : along);
        drawing.Arrow(b, narrow ? along : -along);
        // With the arrows outside, the line goes on for 2.4 mm past each end, twice the length of
        // an arrow.
        drawing.Line(narrow ? a - along * 2 * kArrow : a, narrow ? b + along * 2 * kArrow : b);
        // At distance 0 the line already lies on the measured ends, so nothing has to lead to it.
        if (each.Distance > 0) {
            drawing.Line(each.FromEdge, a + each.Off * kGap);
            drawing.Line(each.ToEdge, b + each.Off * kGap);
        }
        const auto letters = Letters(each);
        double box[6];
        letters->GetBounds(box);
        const double width = (box[1] - box[0]) * kText;
        // Diameters form a column with their left edges at widest + 1 mm: a widest of 3 and a
        // width of 5 put the middle at 6.5. Other labels stand beside the middle of their line.
        const QPointF at =
            each.Diameter ? QPointF(widest + 2 * kGap + width / 2, a.y()) : (a + b) / 2 + each.Off * (width / 2 + kGap);
        auto label = vtkSmartPointer<vtkFollower>::New();
        Shown(label, letters, 1);
        label->SetScale(kText * unitsPerMm);
        label->SetPosition(place[0], -at.x() * unitsPerMm, at.y() * unitsPerMm);
        // The labels follow the camera that is active now, not one that the renderer gets later.
        label->SetCamera(renderer.GetActiveCamera());
        m_props.emplace_back(label);
    }
    const auto lines = Shown(vtkSmartPointer<vtkActor>::New(), drawing.Shape(), 0.75);
    lines->SetScale(unitsPerMm);
    lines->SetPosition(place);
    m_props.emplace_back(lines);
    for (const auto& prop : m_props) renderer.AddViewProp(prop);
}

xSleeveAnnotation::~xSleeveAnnotation() {
    for (const auto& prop : m_props) m_renderer->RemoveViewProp(prop);
}
