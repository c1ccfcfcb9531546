/*
 * Keeps, draws, finds and stores what lies over a picture: notes, distances and angles of the
 * user, and outlines of the plan. Places are pixels of the picture and go through toPage for
 * drawing and for the mouse, so pen widths, text and reach are in page units and don't grow with
 * the zoom. In a document the points become volume points by way of the ImagePlane, whereas
 * outline edges stay pixels. Paint and MouseOnMe share TextPlace, so the text is hit where it is
 * drawn.
 */
#include "VexelView/reporteditor/pages/TPageItemObject.h"

#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/reporteditor/pages/ImagePlane.h"
#include "VexelView/reporteditor/pages/PageLook.h"

/// Degrees of an arm, counter-clockwise from three o'clock.
static double Direction(const QPointF& from, const QPointF& to) {
    return QLineF(from, to).angle();
}

/// From which arm the smaller angle opens, and how far.
static std::pair<double, double> Opening(const std::vector<QPointF>& points) {
    // The turn runs counter-clockwise from the first arm and is brought into 0 to 360. Arms at 350
    // and 20 give 30 from the first; arms at 20 and 350 give 330, so the result is again 30, now
    // starting at the second arm. Paint can therefore draw its arc counter-clockwise from the
    // returned start.
    const double first = Direction(points[0], points[1]), second = Direction(points[0], points[2]);
    const double turn = std::fmod(second - first + 360, 360);
    return turn <= 180 ? std::pair(first, turn) : std::pair(second, 360 - turn);
}

QString TPageItemObject::GetText(double pixelSize) const {
    if (Type == _ANNOTATION_OBJECT) return InfoText;
    // With too few points there is nothing to measure; the empty text also makes TextPlace return
    // an empty rectangle.
    if (IsOutline() || Points.size() < AllPoints()) return {};
    if (Type == _DISTANCE_OBJECT)
        return QString::number(QLineF(Points[0], Points[1]).length() * pixelSize, 'f', 1) + " mm";
    // Rounding the whole angle in minutes before splitting it keeps 60' from appearing: 29.995° is
    // 1799.7 minutes, becomes 1800 and reads 30° 0'.
    const int minutes = qRound(Opening(Points).second * 60);
    return QStringLiteral("%1° %2'").arg(minutes / 60).arg(minutes % 60);
}

QRectF TPageItemObject::TextPlace(const QTransform& toPage, double pixelSize, const PageLook& look) const {
    const QString text = GetText(pixelSize);
    if (text.isEmpty()) return {};
    // The large box leaves room for the text to be measured unbroken. Its size is that of the page
    // font, whatever the zoom.
    QRectF place = QFontMetricsF(PageFont(look)).boundingRect({0, 0, 1e4, 1e4}, Qt::AlignLeft, text);
    // Info marks the middle of the text's upper edge, not its centre.
    place.moveTopLeft(toPage.map(Info) - QPointF(place.width() / 2, 0));
    return place;
}

void TPageItemObject::Paint(QPainter& painter, const QTransform& toPage, double pixelSize, const PageLook& look,
                            bool hot) const {
    painter.save();
    painter.setBrush(Qt::NoBrush);
    if (IsOutline()) {
        painter.setPen(QPen(Color.isValid() ? Color : look.Color3D, 3, Qt::SolidLine, Qt::RoundCap));
        QVector<QLineF> lines = Lines;
        // Only the ends are mapped, not the painter, so the pen stays 3 units wide at every zoom.
        for (QLineF& line : lines) line = toPage.map(line);
        painter.drawLines(lines);
        if (!Name.isEmpty()) {
            painter.setFont(PageFont(look, 0.75, true));
            // The name of an outline is centred on Info, unlike the other texts, which hang below
            // it.
            QRectF place(0, 0, 200, 60);
            place.moveCenter(toPage.map(Info));
            DrawTextShade(painter, place, Qt::AlignCenter, Name, look.OnImage());
        }
        return painter.restore();
    }
    std::vector<QPointF> at;
    for (const QPointF& point : Points) at.push_back(toPage.map(point));
    const QColor colour = hot ? QColor(Qt::green) : look.Color2D;
    painter.setPen(QPen(colour, 4, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    if (at.size() >= 2) painter.drawLine(at[0], at[1]);
    // Two equal points give the arrow no direction, so the head is left out.
    if (Type == _ANNOTATION_OBJECT && at.size() >= 2 && at[0] != at[1]) {
        QLineF back(at[1], at[0]);
        back.setLength(30);
        QPolygonF head;
        head << at[1];
        // The head is a triangle with its tip at the second point and two corners 30 units back,
        // 22 degrees to either side of the line.
        for (const double turn : {22., -22.}) {
            QLineF side = back;
            side.setAngle(back.angle() + turn);
            head << side.p2();
        }
        painter.setBrush(colour);
        painter.drawPolygon(head);
        painter.setBrush(Qt::NoBrush);
    } else if (Type == _DISTANCE_OBJECT && at.size() >= 2) {
        QLineF across = QLineF(at[0], at[1]).normalVector();
        across.setLength(12);
        // The vector is 12 long and is laid off to both sides, so each end mark measures 24
        // across.
        const QPointF half = across.p2() - across.p1();
        for (const QPointF& end : {at[0], at[1]}) painter.drawLine(end - half, end + half);
    } else if (Type == _ANGLE_OBJECT && at.size() >= 3) {
        painter.drawLine(at[0], at[2]);
        // Taken from the mapped points. ImageCell::ToPage scales both directions alike, so the arc
        // opens as far as the angle that GetText reads from the pixels.
        const auto [start, span] = Opening(at);
        const QPointF corner(45, 45);
        // Qt counts arcs in sixteenths of a degree, counter-clockwise from three o'clock, just as
        // Direction does.
        painter.drawArc(QRectF(at[0] - corner, at[0] + corner), qRound(start * 16), qRound(span * 16));
    }
    const QRectF place = TextPlace(toPage, pixelSize, look);
    if (!place.isEmpty()) {
        const QPointF top(place.center().x(), place.top());
        // The middle of the first line is one more place to which the text can be tied. It is
        // added only now, because the drawing above depends on how many points there are.
        at.push_back((at[0] + at[1]) / 2);
        const QPointF nearest =
            *std::ranges::min_element(at, {}, [&](const QPointF& point) { return QLineF(top, point).length(); });
        // Text that was moved more than 30 units away gets a thin line to the nearest of these
        // places; closer text needs none.
        if (QLineF(top, nearest).length() > 30) {
            painter.setPen(QPen(Qt::lightGray, 2));
            painter.drawLine(top, nearest);
        }
        painter.setFont(PageFont(look));
        DrawTextShade(painter, place, Qt::AlignCenter, GetText(pixelSize), hot ? QColor(Qt::green) : look.OnImage());
    }
    painter.restore();
}

int TPageItemObject::MouseOnMe(const QPointF& place, const QTransform& toPage, double pixelSize,
                               const PageLook& look) const {
    if (IsOutline()) return Nothing;
    // Points go before the text, and the first one within 20 page units wins. The result is a part
    // for Move, which must not be given Nothing.
    for (std::size_t i = 0; i < Points.size(); ++i)
        if (QLineF(place, toPage.map(Points[i])).length() <= 20) return int(i);
    return TextPlace(toPage, pixelSize, look).contains(place) ? Text : Nothing;
}

// Storage.

void TPageItemObject::SaveToXML(xVarororAzerudiDocument& document, const QString& owner,
                                const ImagePlane& plane) const {
    // The old count is the number of the new entry: the first object becomes OBJECT_0 and leaves a
    // count of 1. Objects of different pictures share this count, and the owner string tells them
    // apart.
    int number = 0;
    document.GetData("OBJECTS::OBJECTS_COUNT", number);
    document.SetData("OBJECTS::OBJECTS_COUNT", number + 1);
    const QString prefix = QStringLiteral("OBJECTS::OBJECT_%1::").arg(number);
    document.SetData(prefix + "OBJECTS_TYPE", int(Type));
    document.SetData(prefix + "OBJECTS_NAME", Name);
    document.SetData(prefix + "OBJECT_OWNER_STRING", owner);
    document.SetVector(prefix + "INFO::INFO_POINT", plane.Convert2D_3D(Info).v, 3);
    if (IsOutline()) {
        // Four floats a line, x and y of either end, written as raw bytes in the machine's own
        // order. LoadOutline takes them back in the same layout.
        std::vector<float> ends;
        for (const QLineF& line : Lines)
            for (const double value : {line.x1(), line.y1(), line.x2(), line.y2()}) ends.push_back(float(value));
        document.SetData(prefix + "EDGES", reinterpret_cast<const char*>(ends.data()),
                         int(ends.size() * sizeof(float)));
        const QColor colour = Color.isValid() ? Color : QColor(Qt::white);
        document.SetData(prefix + "IMPLANT::COLOR::RED", colour.red());
        document.SetData(prefix + "IMPLANT::COLOR::GREEN", colour.green());
        document.SetData(prefix + "IMPLANT::COLOR::BLUE", colour.blue());
        return;
    }
    document.SetData(prefix + "REPORT_GENERATED", "1");
    document.SetData(prefix + "POINTS::POINT_COUNT", int(Points.size()));
    for (std::size_t i = 0; i < Points.size(); ++i)
        document.SetVector(prefix + QStringLiteral("POINTS::POINT_%1").arg(i), plane.Convert2D_3D(Points[i]).v, 3);
    document.SetData(prefix + "INFO::INFO_TEXT", InfoText);
}

static bool LoadOutline(TPageItemObject& object, const xVarororAzerudiDocument& document, const QString& prefix) {
    QByteArray bytes;
    document.GetData(prefix + "EDGES", bytes);
    // Cut down to whole lines: 40 bytes hold ten floats, of which eight are used for two lines.
    std::vector<float> ends(std::size_t(bytes.size()) / sizeof(float) / 4 * 4);
    std::copy_n(bytes.constData(), ends.size() * sizeof(float), reinterpret_cast<char*>(ends.data()));
    for (std::size_t i = 0; i < ends.size(); i += 4)
        object.Lines << QLineF(ends[i], ends[i + 1], ends[i + 2], ends[i + 3]);
    // Edges may also stand as single entries, each with two points, under these three prefixes.
    // SaveToXML writes none of them.
    for (const QString part : {"", "IMPLANT_", "ABUTMENT_"}) {
        int count = 0;
        document.GetData(prefix + part + "EDGE_COUNT", count);
        for (int i = 0; i < count; ++i) {
            const QString edge = prefix + part + QStringLiteral("EDGE_%1::P").arg(i);
            double a[2], b[2];
            // The count is not relied on: the first missing point ends the loop, however large the
            // number is.
            if (document.GetVector(edge + "1", a, 2) != 0 || document.GetVector(edge + "2", b, 2) != 0) break;
            object.Lines << QLineF(a[0], a[1], b[0], b[1]);
        }
    }
    int red = 255, green = 255, blue = 255;
    document.GetData(prefix + "IMPLANT::COLOR::RED", red);
    document.GetData(prefix + "IMPLANT::COLOR::GREEN", green);
    document.GetData(prefix + "IMPLANT::COLOR::BLUE", blue);
    object.Color = QColor(red, green, blue);
    // An outline without a line counts as incomplete, and LoadFromXML drops it.
    return !object.Lines.isEmpty();
}

std::optional<TPageItemObject> TPageItemObject::LoadFromXML(const xVarororAzerudiDocument& document,
                                                            const QString& prefix, const ImagePlane& plane) {
    int type = 0;
    if (document.GetData(prefix + "OBJECTS_TYPE", type) != 0) return {};
    TPageItemObject object;
    document.GetData(prefix + "OBJECTS_NAME", object.Name);
    switch (type) {
        case _NERVE_OBJECT:
        case _IMPLANT_OBJECT:
        case _TEETH_MODEL_OBJECT:
        case _PROSTHESIS_OBJECT:
        case _TOOTH_OBJECT:
            // Everything but a nerve becomes an implant outline, so the finer kind is lost when
            // the object is saved again.
            object.Type = type == _NERVE_OBJECT ? _NERVE_OBJECT : _IMPLANT_OBJECT;
            if (VolumePoint at; document.GetVector(prefix + "INFO::INFO_POINT", at.v, 3) == 0)
                object.Info = plane.Convert3D_2D(at);
            return LoadOutline(object, document, prefix) ? std::optional(object) : std::nullopt;
        case _ANNOTATION_OBJECT:
        case _DISTANCE_OBJECT:
        case _ANGLE_OBJECT:
            object.Type = TObjectType(type);
            break;
        default:
            return {};
    }
    VolumePoint at;
    // The type is already set, so AllPoints asks for three points for an angle and two otherwise.
    // The stored point count isn't read; one missing point rejects the object.
    for (std::size_t i = 0; i < object.AllPoints(); ++i) {
        if (document.GetVector(prefix + QStringLiteral("POINTS::POINT_%1").arg(i), at.v, 3) != 0) return {};
        object.Points.push_back(plane.Convert3D_2D(at));
    }
    // Without a stored place the text hangs at the first point, which exists by now.
    object.Info =
        document.GetVector(prefix + "INFO::INFO_POINT", at.v, 3) == 0 ? plane.Convert3D_2D(at) : object.Points[0];
    document.GetData(prefix + "INFO::INFO_TEXT", object.InfoText);
    return object;
}
