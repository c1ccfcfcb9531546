/*
 * Works out how one measurement looks in a view and paints it. Show keeps a copy of the look and
 * settles the label's rectangle, either where the user put it or where PlaceLabel finds room;
 * Paint later draws from these two alone. The helpers build paths in device pixels with y
 * downwards, and design sizes are multiplied by the pixel ratio, so that marks keep their size on
 * dense screens.
 */
#include "VexelView/measure/MeasurementMarks.h"

#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "VexelView/measure/LabelPlace.h"
#include "VexelView/views/xViewWidgetBase.h"

namespace {

// Pixels of the design.
constexpr double HandleRadius = 5, ArrowLength = 10, BarLength = 10, ArcRadius = 24, LabelGap = 9, LineWidth = 1.5;

// A way of almost no length gives (1, 0), so that two points on the same spot still have a
// direction and nothing is divided by zero.
QPointF Unit(const QPointF& way) {
    const double length = std::hypot(way.x(), way.y());
    return length > 1e-6 ? way / length : QPointF(1, 0);
}
QPointF Across(const QPointF& way) {
    return {-way.y(), way.x()};
}

// `way` must have length 1. With the tip at (0, 0), way (1, 0) and ratio 1, the other corners are
// (-10, 5) and (-10, -5).
QPolygonF Arrowhead(const QPointF& tip, const QPointF& way, double ratio) {
    const QPointF back = tip - way * ArrowLength * ratio, side = Across(way) * HandleRadius * ratio;
    return QVector<QPointF>{tip, back + side, back - side};
}

// The path through the points, with a bar across each end of a distance or an arc at the vertex of
// an angle. While too few points are set, these extras are left out.
QPainterPath Lines(const MeasurementLook& look, double ratio) {
    QPainterPath path;
    path.addPolygon(look.Points);
    if (look.Closed) path.closeSubpath();
    const QPolygonF& p = look.Points;
    if (look.Kind == _DISTANCE_OBJECT && p.size() > 1) {
        const QPointF side = Across(Unit(p[1] - p[0])) * BarLength * ratio;
        for (const QPointF& end : p) {
            path.moveTo(end - side);
            path.lineTo(end + side);
        }
    } else if (look.Kind == _ANGLE_OBJECT && p.size() > 2) {
        const QPointF a = Unit(p[0] - p[1]), b = Unit(p[2] - p[1]);
        // Qt counts angles counter-clockwise while y grows downwards here, hence the minus before
        // y.
        const double start = std::atan2(-a.y(), a.x()) * 180 / M_PI;
        // The remainder lies within -180 to 180, so the arc takes the short way round: from 170 to
        // -170 degrees the difference of -340 becomes a sweep of 20.
        const double sweep = std::remainder(std::atan2(-b.y(), b.x()) * 180 / M_PI - start, 360);
        const double r = ArcRadius * ratio;
        const QRectF circle(p[1].x() - r, p[1].y() - r, 2 * r, 2 * r);
        path.arcMoveTo(circle, start);
        path.arcTo(circle, start, sweep);
    }
    return path;
}

/// The handle of a point. Those of a distance stand outside it, so that its ends stay visible.
QPainterPath Handle(const MeasurementLook& look, int i, double ratio) {
    QPainterPath path;
    const QPolygonF& p = look.Points;
    if (look.Kind == _DISTANCE_OBJECT && p.size() > 1) {
        // The tip is on the point and the body lies on the side away from the other end. `1 - i`
        // relies on a distance having just two points.
        path.addPolygon(Arrowhead(p[i], Unit(p[1 - i] - p[i]), ratio));
    } else if (look.Kind == _ANNOTATION_OBJECT && i == 1) {
        path.addPolygon(Arrowhead(p[1], Unit(p[1] - p[0]), ratio));
    } else {
        // Points of a closed outline get a radius of 3 instead of 5, except the one under the
        // mouse.
        const double r = (look.Closed && i != look.Hot ? 0.6 : 1) * HandleRadius * ratio;
        path.addEllipse(p[i], r, r);
    }
    path.closeSubpath();
    return path;
}

// The place on the line that is closest to `to`. Clamping t keeps it between the ends of each
// segment, and the lower limit of the divisor covers segments without length. The line needs at
// least one point.
QPointF Nearest(const QPolygonF& line, const QPointF& to) {
    QPointF best = line.first();
    for (int i = 1; i < line.size(); ++i) {
        const QPointF way = line[i] - line[i - 1];
        const double t = QPointF::dotProduct(to - line[i - 1], way) / std::max(QPointF::dotProduct(way, way), 1e-9);
        const QPointF at = line[i - 1] + way * std::clamp(t, 0.0, 1.0);
        if (QLineF(at, to).length() < QLineF(best, to).length()) best = at;
    }
    return best;
}

}  // namespace

MeasurementMarks::MeasurementMarks(xViewWidgetBase& view) : ViewItem(view), m_view(view), m_label(view) {}

// Without points Paint returns at once, so clearing them is enough to make the lines and handles
// vanish; the label is a sprite of its own and has to be hidden separately.
void MeasurementMarks::Hide() {
    m_look.Points.clear();
    m_label.SetVisible(false);
    m_labelRect = {};
}

// The text must be set before the size is read, as the rectangle is built from the sprite's width
// and height. An empty text leaves the rectangle empty, which tells Paint to draw neither leader
// nor backdrop.
void MeasurementMarks::Show(const MeasurementLook& look, const QList<QPolygonF>& others) {
    m_look = look;
    m_label.SetVisible(!look.Text.isEmpty());
    m_labelRect = {};
    if (look.Text.isEmpty()) return;
    const double ratio = xViewWidgetParams::sPixelRatio;
    m_label.SetText(look.Text.trimmed(), ViewFont(17, true, ViewText::Measurement), Qt::white);
    const QSizeF size(m_label.Width(), m_label.Height());
    if (look.LabelMoved) {
        // LabelPlace is the lower left corner, whereas the rectangle starts at its upper left, one
        // label height higher.
        m_labelRect = {look.LabelPlace - QPointF(0, size.height()), size};
    } else {
        QPolygonF measured = look.Points;
        if (look.Kind == _DISTANCE_OBJECT && measured.size() > 1) {
            // The arrowheads stand outside the ends, so the line is lengthened by one arrow on
            // both sides to keep the label off them too.
            const QPointF way = Unit(measured[1] - measured[0]) * ArrowLength * ratio;
            measured = QVector<QPointF>{measured[0] - way, measured[1] + way};
        }
        // A note stands at the tail of its arrow, an angle at its vertex.
        const QPointF target = look.Kind == _ANNOTATION_OBJECT ? measured.first()
                               : look.Kind == _ANGLE_OBJECT    ? measured.value(1)
                                                               : measured.boundingRect().center();
        const QRectF view(QPointF(), m_view.DisplaySize());
        m_labelRect = PlaceLabel(size, measured, look.Closed, target, view, others, LabelGap * ratio);
    }
    // The sprite's position counts upwards from the bottom of the view: in a view 600 high, a
    // rectangle whose bottom is at 200 goes to 400.
    m_label.SetPosition(m_labelRect.left(), m_view.DisplaySize().height() - m_labelRect.bottom());
}

void MeasurementMarks::Paint(QPainter& painter, int) const {
    const MeasurementLook& look = m_look;
    if (look.Points.isEmpty()) return;
    const double ratio = xViewWidgetParams::sPixelRatio;
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor color = look.Selected ? QColor(Qt::yellow) : QColor(Qt::magenta), shade(0, 0, 0, 130);
    const auto stroke = [&](const QPainterPath& path, const QColor& paint, double width, Qt::PenStyle style) {
        painter.strokePath(path, QPen(paint, width * ratio, style, Qt::FlatCap, Qt::RoundJoin));
    };
    // A label that doesn't stand next to its measurement is tied to it.
    const double near = 2 * LabelGap * ratio;
    // A label placed automatically gets a leader only if its box, widened by 18 design pixels,
    // misses the measurement. One that the user moved always gets it, from the vertex of an angle
    // or else from the first point.
    if (!m_labelRect.isEmpty() &&
        (look.LabelMoved || !Covers(m_labelRect.adjusted(-near, -near, near, near), look.Points, look.Closed))) {
        const QPointF start = look.LabelMoved
                                  ? look.Points[look.Kind == _ANGLE_OBJECT && look.Points.size() > 1 ? 1 : 0]
                                  : Nearest(look.Points, m_labelRect.center());
        QPainterPath leader(start);
        // Clamping the start into the rectangle gives the nearest point of the label's edge, where
        // the leader ends.
        leader.lineTo(std::clamp(start.x(), m_labelRect.left(), m_labelRect.right()),
                      std::clamp(start.y(), m_labelRect.top(), m_labelRect.bottom()));
        stroke(leader, shade, LineWidth + 1.5, Qt::SolidLine);
        stroke(leader, Qt::white, LineWidth, Qt::DashLine);
    }
    if (!m_labelRect.isEmpty()) {
        painter.setPen(Qt::NoPen);
        painter.setBrush(QColor(16, 20, 26, 170));  // enamel and metal are as white as the text
        painter.drawRoundedRect(m_labelRect.adjusted(-3 * ratio, 0, 3 * ratio, 0), 4 * ratio, 4 * ratio);
    }
    const QPainterPath lines = Lines(look, ratio);
    // The wider dark stroke goes first, so that it remains as a rim around the coloured line on
    // bright bone.
    stroke(lines, shade, LineWidth + 1.5, Qt::SolidLine);
    stroke(lines, color, LineWidth, Qt::SolidLine);
    for (int i = 0; i < look.Points.size(); ++i) {
        if (look.Closed && look.Points.size() > 40 && i != look.Hot) continue;  // drawn free-hand
        const QPainterPath handle = Handle(look, i, ratio);
        QColor fill = i == look.Hot ? QColor(0, 255, 0) : color;
        stroke(handle, fill, 1, Qt::SolidLine);
        fill.setAlpha(128);
        painter.fillPath(handle, fill);
    }
}
