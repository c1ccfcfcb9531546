/*
 * Projects a measurement onto the widget once, in the constructor, and then paints it and tests
 * the mouse against those stored places. A picture therefore holds for one state of camera, slice
 * and measurement and has to be built anew when any of them changes. Find numbers the handles as
 * Paint does, so its result can be passed on as the hovered one.
 */
#include "VexelCAD/tools/measures/MeasurePicture.h"

#include <vtkPlane.h>

#include <QFontMetricsF>
#include <QPainter>
#include <cmath>

#include "VexelCAD/views/xViewWidget.h"
#include "foundation/widgets/InfoLabelSize.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double Handle = 5, LandmarkHandle = 8, Reach = 5, ArcRadius = 50;  // pixels
constexpr int TextFlags = Qt::AlignLeft | Qt::TextWordWrap;

QFont TextFont() {
    QFont font("Roboto");
    font.setPixelSize(GetInfoLabelSize());
    font.setBold(true);
    return font;
}

/// From which place the line to another one starts.
int StartOf(TCADObjectType type, int place) {
    // With four places the lines run 0-1, 1-2 and 1-3, so they make two legs from place 1; in a
    // polygon the last would be 2-3. The legs of an angle both leave place 0.
    if (type == xMeasure::Angle || type == xMeasure::Sphere) return 0;
    return type != xMeasure::Polygon && place == 3 ? 1 : place - 1;
}

QPointF Unit(QPointF way) {
    const double length = std::hypot(way.x(), way.y());
    // A zero vector comes back as it is instead of being divided by zero; GetAside tests for that.
    return length > 0 ? way / length : way;
}

}  // namespace

bool MeasurePicture::IsSeen(const xMeasure& measure, const xViewWidget& view) {
    if (!measure.visible || measure.points.empty() || measure.viewMode != view.GetViewMode()) return false;
    vtkPlane* const slice = view.IsViewMode3D() || measure.IsBody() ? nullptr : view.GetPlane();
    constexpr double SameSlice = 1;  // mm
    // Only the first place decides: 0.4 mm off the slice is drawn, 1 mm off is not. Without a
    // slice there is no such test.
    return !slice || std::abs(slice->EvaluateFunction(view.FromWorld(vec3d(measure.points[0])).data())) < SameSlice;
}

MeasurePicture::MeasurePicture(const xMeasure& measure, const xViewWidget& view)
    : m_type(measure.type),
      m_color(measure.color.GetQColor()),
      m_scale(view.GetPixelRatio() / view.devicePixelRatioF()),
      m_handle((measure.type == xMeasure::Landmark ? LandmarkHandle : Handle) * m_scale) {
    std::vector<vec3f> places;
    for (const vec3f& point : measure.points) {
        const vec3d shown = view.FromWorld(vec3d(point));
        places.emplace_back(shown);
        m_places << view.OnWidget(shown);
    }
    m_text = measure.GetText(places);
    // Without a text the arc and the label stay empty, and Find can't hit the label.
    if (m_text.isEmpty()) return;
    if (m_type == xMeasure::Angle) AddArc(places, view);
    m_anchor = view.OnWidget(view.FromWorld(vec3d(measure.annotationPoint.data())));
    // Text wraps at the width of 280. The margin is twice the inset that PaintText uses, 6 and 3.
    const QSizeF most(280 * m_scale, 2000), margin = QSizeF(12, 6) * m_scale;
    m_label.setSize(QFontMetricsF(TextFont()).boundingRect(QRectF({}, most), TextFlags, m_text).size() + margin);
    m_label.moveCenter(m_anchor + GetAside());
    const QRectF room = QRectF(view.rect()).adjusted(2, 2, -2, -2);
    // A label is only pushed back into view while its anchor is in there; otherwise it leaves
    // together with it.
    if (!room.contains(m_anchor)) return;
    m_label.moveRight(std::min(m_label.right(), room.right()));
    m_label.moveTop(std::max(m_label.top(), room.top()));
}

/// The text stands where the lines that leave the first place don't go.
QPointF MeasurePicture::GetAside() const {
    QPointF middle;
    for (const QPointF& place : m_places) middle += place / m_places.size();
    QPointF way = Unit(m_places[0] - middle);
    // A single place is its own middle and gives no direction, so the text goes up to the right; y
    // grows downwards here.
    if (way.isNull()) way = {0.7, -0.7};
    // How far the centre must move until the label's edge reaches the anchor, plus a gap. A label
    // of 100 by 20 moved straight to the right with a handle of 5 goes 50 + 15 = 65, which leaves
    // 15 free.
    const double toSide = m_label.width() / 2 / std::max(std::abs(way.x()), 1e-6),
                 toEnd = m_label.height() / 2 / std::max(std::abs(way.y()), 1e-6);
    return way * (std::min(toSide, toEnd) + 3 * m_handle);
}

void MeasurePicture::AddArc(const std::vector<vec3f>& places, const xViewWidget& view) {
    const vec3d middle(places[0]), one = vec3d(places[1]) - middle, other = vec3d(places[2]) - middle;
    // The parallel scale is half the height of the view in world units: 50 at a height of 500
    // makes 0.2 per pixel, and an arc of 50 pixels gets a radius of 10. The shorter leg limits it.
    const double pixel = 2 * view.GetCamera()->GetParallelScale() / view.height();
    const double radius = std::min({ArcRadius * m_scale * pixel, ml::length(one), ml::length(other)});
    const vec3d along = normalized(one), look(view.GetCamera()->GetDirectionOfProjection());
    // The part of the other leg that is square to the first; both together span the plane in which
    // the arc turns.
    vec3d across = normalized(other - along * dot(other, along));
    if (ml::length2(across) < 0.5) across = normalized(cross(along, look));  // straight on: any half will do
    // Gives 0 to 180 degrees whatever the lengths of the legs, and stays accurate near both ends,
    // where an arc cosine would not.
    const double angle = std::atan2(ml::length(cross(one, other)), dot(one, other));
    constexpr int Steps = 40;
    for (int i = 0; i <= Steps; ++i) {
        const double turned = angle * i / Steps;
        m_arc << view.OnWidget(middle + (along * std::cos(turned) + across * std::sin(turned)) * radius);
    }
}

void MeasurePicture::PaintHandle(QPainter& painter, int number) const {
    const QPointF at = m_places[number];
    const bool arrow = m_type == xMeasure::Distance || (m_type == xMeasure::Annotation && number == 1);
    // An arrow takes its direction from the other place, so a lone one gets a circle.
    if (!arrow || m_places.size() < 2) return painter.drawEllipse(at, m_handle, m_handle);
    // Those of a distance point at each other from outside, that of an annotation at its place.
    const QPointF line = Unit(m_places[1 - number] - at), way = m_type == xMeasure::Distance ? line : -line;
    // For a distance from (0, 0) to (100, 0) with a handle of 5, the first arrow has its tip at
    // (0, 0) and its base corners at (-10, 5) and (-10, -5). The stroke across the tip then runs
    // from (0, -10) to (0, 10).
    const QPointF side = QPointF(-way.y(), way.x()) * m_handle, base = at - way * (2 * m_handle);
    painter.drawPolygon(QPolygonF({at, base + side, base - side}));
    if (m_type == xMeasure::Distance) painter.drawLine(at - 2 * side, at + 2 * side);
}

void MeasurePicture::PaintText(QPainter& painter) const {
    const QPointF way = m_places[0] - m_anchor;
    // Only a text anchored away from the first place needs a line to it. The label is painted
    // afterwards and covers the inner end.
    if (std::hypot(way.x(), way.y()) > m_scale) {
        painter.setPen(QPen(Qt::white, 1.5 * m_scale, Qt::DashLine));
        painter.drawLine(m_label.center(), m_places[0]);
    }
    painter.setPen(QPen(m_color, m_scale));
    painter.setBrush(QColor(12, 18, 26, 205));
    painter.drawRoundedRect(m_label, 3 * m_scale, 3 * m_scale);
    painter.setPen(Qt::white);
    painter.setFont(TextFont());
    painter.drawText(m_label.adjusted(6 * m_scale, 3 * m_scale, 0, 0), TextFlags, m_text);
}

void MeasurePicture::Paint(QPainter& painter, int hovered) const {
    painter.save();
    painter.setPen(QPen(m_color, 2 * m_scale, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    for (int i = 1; i < m_places.size(); ++i) painter.drawLine(m_places[StartOf(m_type, i)], m_places[i]);
    if (m_type == xMeasure::Polygon) painter.drawLine(m_places.last(), m_places.first());
    painter.drawPolyline(m_arc);
    for (int i = 0; i < m_places.size(); ++i) {
        QColor color = i == hovered ? QColor(0, 255, 0) : m_color;
        painter.setPen(QPen(color, m_scale));
        // The pen already has the full colour, so only the filling becomes translucent.
        color.setAlpha(150);
        painter.setBrush(color);
        PaintHandle(painter, i);
    }
    if (!m_text.isEmpty()) PaintText(painter);
    painter.restore();
}

int MeasurePicture::Find(QPointF at) const {
    int found = -1;
    // Beyond the edge of the handle there is some reach: 10 pixels in all, 13 for a landmark, at a
    // scale of 1. Of equally near handles the later wins, which is also painted on top.
    double nearest = m_handle + Reach * m_scale;
    for (int i = 0; i < m_places.size(); ++i) {
        const QPointF way = m_places[i] - at;
        const double away = std::hypot(way.x(), way.y());
        if (away > nearest) continue;
        nearest = away;
        found = i;
    }
    // Handles go before the text. The text has the number after the last place, which colours no
    // handle in Paint.
    return found < 0 && m_label.contains(at) ? m_places.size() : found;
}
