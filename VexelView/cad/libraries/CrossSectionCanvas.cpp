/*
 * Lets the user draw a cross-section from lines and arcs on a grid of millimetres, or move it.
 * Begin sets the mode, presses collect points in m_points, and Finish or MoveTo applies them to
 * the section, goes back to Nothing and reports through m_changed. FromView and ToView convert
 * between pixels and millimetres. Presses and painting both get the pending curve from With, so
 * what is previewed is what a press would add.
 */
#include "VexelView/cad/libraries/CrossSectionCanvas.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>
#include <numbers>

#include "VexelCAD/document/drawing/xColor.h"

namespace {

// Near is more than 0.354, the farthest that a position can be from its closest grid point at this
// spacing. So whatever would round to a starting point on the grid snaps to it.
constexpr double Shown = 17, Grid = 0.5, Near = 0.4;  // mm
using Point = ml::plane::point;

/// From a to b.
bars::Outline ArcThrough(const Point& a, const Point& b, const Point& between) {
    // Relative to `between`, the circle passes through the origin, which shortens the formula for
    // its centre (x, y). For a = (-1, 0), b = (1, 0) and between = (0, 1) it gives (0, -1), which
    // is (0, 0) on the canvas, and a radius of 1.
    const double ax = a[0] - between[0], ay = a[1] - between[1], bx = b[0] - between[0], by = b[1] - between[1];
    const double twice = 2 * (ax * by - ay * bx), a2 = ax * ax + ay * ay, b2 = bx * bx + by * by;
    // Points in a line have no circle, and the division would blow up; a straight line takes its
    // place.
    if (std::abs(twice) < 1e-6) return {a, b};
    const double x = (by * a2 - ay * b2) / twice, y = (ax * b2 - bx * a2) / twice, radius = std::hypot(x, y);
    constexpr double round = 2 * std::numbers::pi;
    const double start = std::atan2(ay - y, ax - x);
    // Angle counted from the start, brought into 0 to 2 pi; the two added rounds keep fmod from
    // getting a negative value.
    const auto from = [&](double angle) { return std::fmod(angle - start + 2 * round, round); };
    double sweep = from(std::atan2(by - y, bx - x));
    // If `between` comes after b on the way round, the arc must run the other way. In the example
    // above b is at pi and `between` at 1.5 pi, so the sweep becomes -pi and leads over the top.
    if (from(std::atan2(-y, -x)) > sweep) sweep -= round;
    constexpr int Steps = 32;
    bars::Outline arc{a};
    for (int i = 1; i < Steps; ++i) {
        const double angle = start + sweep * i / Steps;
        arc.push_back({between[0] + x + radius * std::cos(angle), between[1] + y + radius * std::sin(angle)});
    }
    // Both ends are taken as given instead of being computed, since the closing of a curve is
    // found by comparing points exactly.
    arc.push_back(b);
    return arc;
}

}  // namespace

// A Custom section has its points moved, any other shape just its translation. On the maxilla the
// points take the sideways shift with the opposite sign: x = 2 moves them by -2.
void Move(xParametricCrossSection& section, double x, double y) {
    if (section.shape != TCrossSectionShape::Custom) {
        section.translation = {section.translation[0] + x, section.translation[1] + y};
        return;
    }
    for (bars::Outline& curve : section.objects)
        for (Point& p : curve) p = {p[0] + (section.maxilla ? -x : x), p[1] + y};
}

CrossSectionCanvas::CrossSectionCanvas(xParametricCrossSection& section, std::function<void()> changed, QWidget* parent)
    : QWidget(parent), m_section(section), m_changed(std::move(changed)) {
    setObjectName("canvas");
    setMinimumSize(380, 380);
    // Without tracking, Qt reports moves only while a button is held, and the preview couldn't
    // follow between two presses.
    setMouseTracking(true);
}

void CrossSectionCanvas::Begin(Draws what) {
    m_draws = what;
    m_points.clear();
    m_next.reset();
    // A further curve starts where the last one ended, so the outline stays connected. Moving
    // begins without a point, as its first press sets one.
    if ((what == Draws::Polyline || what == Draws::Arc) && !m_section.objects.empty())
        m_points = {m_section.objects.back().back()};
    setCursor(what == Draws::Nothing ? Qt::ArrowCursor : Qt::CrossCursor);
    update();
}

void CrossSectionCanvas::ShowBeside(std::vector<BarSections::Beside> beside) {
    m_beside = std::move(beside);
    update();
}

void CrossSectionCanvas::DrawBeside(QPainter& painter) const {
    for (const BarSections::Beside& one : m_beside) {
        const xColor color = xColor::Palette(one.type, 1);
        painter.setPen(QPen(QColor::fromRgbF(color.red, color.green, color.blue), 2));
        for (const auto& [from, to] : one.lines) painter.drawLine(ToView(from), ToView(to));
    }
}

// Pixels per millimetre, by the shorter side: 380 pixels give about 22.4.
double CrossSectionCanvas::Scale() const {
    return std::min(width(), height()) / Shown;
}
// The origin is in the middle and y points up, unlike in the widget. A position close to the start
// becomes exactly that point, even if it lies off the grid; others are rounded, 1.3 to 1.5. Moving
// ignores the start, which shifts along with the section.
CrossSectionCanvas::Point CrossSectionCanvas::FromView(const QPointF& position) const {
    const Point p{(position.x() - width() / 2.) / Scale(), (height() / 2. - position.y()) / Scale()};
    const auto start = m_draws == Draws::Way ? std::nullopt : Start();
    if (start && std::hypot(p[0] - (*start)[0], p[1] - (*start)[1]) < Near) return *start;
    return {std::round(p[0] / Grid) * Grid, std::round(p[1] / Grid) * Grid};
}
QPointF CrossSectionCanvas::ToView(const Point& point) const {
    return {width() / 2. + point[0] * Scale(), height() / 2. - point[1] * Scale()};
}

// The point at which the outline closes. While the first curve is being drawn it takes three
// points, since going back after two would only retrace the line.
std::optional<CrossSectionCanvas::Point> CrossSectionCanvas::Start() const {
    if (!m_section.objects.empty()) return m_section.objects.front().front();
    return m_points.size() > 2 ? std::optional(m_points.front()) : std::nullopt;
}

// An arc is given by its start, its end and then a point in between; until the third one it is
// shown as a line.
bars::Outline CrossSectionCanvas::With(const Point& next) const {
    bars::Outline points = m_points;
    points.push_back(next);
    return m_draws == Draws::Arc && points.size() == 3 ? ArcThrough(points[0], points[1], points[2]) : points;
}

void CrossSectionCanvas::Finish() {
    // A single point makes no curve, and the point of a move is no part of the section.
    if (m_draws != Draws::Way && m_points.size() > 1) m_section.objects.push_back(m_points);
    // Begin clears the points, so it comes after they are stored, and before the report, so that
    // the listener finds the canvas at rest.
    Begin(Draws::Nothing);
    m_changed();
}

// The first press takes hold and the second lets go: from (1, 1) to (3, 0.5) the section moves by
// 2 and -0.5.
void CrossSectionCanvas::MoveTo(const Point& next) {
    if (m_points.empty()) return m_points.push_back(next);
    Move(m_section, next[0] - m_points[0][0], next[1] - m_points[0][1]);
    Begin(Draws::Nothing);
    m_changed();
}

void CrossSectionCanvas::mousePressEvent(QMouseEvent* event) {
    if (m_draws == Draws::Nothing) return;
    if (event->button() == Qt::RightButton) return Finish();
    const Point next = FromView(event->localPos());
    if (m_draws == Draws::Way) return MoveTo(next);
    // The same point twice would add a line without length.
    if (!m_points.empty() && next == m_points.back()) return;
    // Both are found before the new point is added: afterwards a third point on the first would
    // already count as closing, and a finished arc no longer has two points but 33.
    const auto start = Start();
    const bool isArcDone = m_draws == Draws::Arc && m_points.size() == 2;
    m_points = With(next);
    if (isArcDone || (m_draws == Draws::Polyline && start && next == *start)) Finish();
    update();
}

void CrossSectionCanvas::mouseDoubleClickEvent(QMouseEvent*) {
    // The press that began the double click has already added its point, so all that is left is to
    // finish.
    if (m_draws == Draws::Polyline) Finish();
}

void CrossSectionCanvas::mouseMoveEvent(QMouseEvent* event) {
    if (m_draws == Draws::Nothing) return;
    m_next = FromView(event->localPos());
    update();
}

/// Millimetres, and which side is which on the jaw.
void CrossSectionCanvas::DrawTexts(QPainter& painter) const {
    const int line = painter.fontMetrics().height(), each = 2;
    const auto at = [&](const QPointF& place, const QString& text) {
        painter.drawText(QRectF(place.x() - 60, place.y() - line / 2., 120, line), Qt::AlignCenter, text);
    };
    painter.setPen(QColor(255, 255, 255, 120));
    for (int mm = -6; mm <= 6; mm += each) {
        // The numbers follow the grid along one axis but keep a fixed distance from the widget's
        // edge on the other.
        at({ToView({double(mm), 0}).x(), height() - 1.7 * line}, QString::number(mm));
        at({1.7 * line, ToView({0, double(mm)}).y()}, QString::number(mm));
    }
    painter.setPen(QColor(255, 255, 255, 190));
    at({width() / 2., line / 2.}, QObject::tr("Occlusal"));
    at({width() / 2., height() - line / 2.}, QObject::tr("Apical"));
    for (const auto& [x, text] :
         {std::pair(line / 2., QObject::tr("Palatal/Lingual")), {width() - line / 2., QObject::tr("Vestibular")}}) {
        // The shift and the rotation must not add up for the second text or reach what is painted
        // later.
        painter.save();
        painter.translate(x, height() / 2.);
        painter.rotate(-90);
        at({0, 0}, text);
        painter.restore();
    }
    painter.drawText(rect().adjusted(line, 0, -line, -line / 4), Qt::AlignRight | Qt::AlignBottom,
                     QObject::tr("Dimensions in mm"));
}

void CrossSectionCanvas::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.fillRect(rect(), QColor(0x11, 0x16, 0x20));
    // 34 lines to each side reach 17 mm from the middle, twice what the shorter side needs, so a
    // canvas up to twice as long as wide is still covered.
    const int lines = static_cast<int>(Shown / Grid);
    for (int i = -lines; i <= lines; ++i) {
        // The axes are the brightest; even lines are whole millimetres, odd ones the halves
        // between.
        painter.setPen(QColor(255, 255, 255, i == 0 ? 110 : i % 2 == 0 ? 28 : 12));
        const double x = ToView({i * Grid, 0}).x(), y = ToView({0, i * Grid}).y();
        painter.drawLine(QLineF(x, 0, x, height()));
        painter.drawLine(QLineF(0, y, width(), y));
    }
    // Switched on only after the grid, whose thin lines would blur with it.
    painter.setRenderHint(QPainter::Antialiasing);
    DrawTexts(painter);
    DrawBeside(painter);
    const auto draw = [&](const bars::Outline& curve, bool isClosed) {
        QPolygonF line;
        for (const Point& p : curve) line << ToView(p);
        isClosed ? painter.drawPolygon(line) : painter.drawPolyline(line);
    };
    painter.setPen(QPen(Qt::white, 2));
    painter.setBrush(QColor(255, 255, 255, 40));
    if (m_section.IsClosed()) {
        draw(m_section.GetOutline(), true);
        if (m_points.empty() || !m_next) return;
        // A copy is moved by the same function that the second press will use, so the section
        // itself stays untouched until then.
        xParametricCrossSection moved = m_section;
        Move(moved, (*m_next)[0] - m_points[0][0], (*m_next)[1] - m_points[0][1]);
        painter.setPen(QPen(palette().color(QPalette::Highlight), 2));
        painter.setBrush(Qt::NoBrush);
        draw(moved.GetOutline(), true);
        return painter.drawLine(ToView(m_points[0]), ToView(*m_next));
    }
    painter.setBrush(Qt::NoBrush);
    for (const bars::Outline& curve : m_section.objects) draw(curve, false);
    painter.setPen(QPen(palette().color(QPalette::Highlight), 2));
    draw(m_next ? With(*m_next) : m_points, false);
    painter.setBrush(painter.pen().color());
    for (const Point& p : m_points) painter.drawEllipse(ToView(p), 3, 3);
    // The larger dot marks where a press closes the outline.
    if (const auto start = Start()) painter.drawEllipse(ToView(*start), 5, 5);
}
