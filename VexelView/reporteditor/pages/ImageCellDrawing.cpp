// How a picture looks on a page.
#include <QCoreApplication>
#include <QPainter>
#include <QPainterPath>
#include <algorithm>
#include <cmath>

#include "VexelView/core/VectorMath.h"
#include "VexelView/reporteditor/pages/TImageList.h"
#include "VexelView/reporteditor/pages/TPageItem.h"

static QString tr(const char* text) {
    return QCoreApplication::translate("TPageItem", text);
}

// Paints from back to front: background, picture, outlines and scouts, other objects, texts,
// ruler, marks and the warning. All of that is clipped to the cell. The frame comes after the
// restore, so the clip can't cut off the outer half of its line.
void ImageCell::Paint(QPainter& painter, const PageContext& page) const {
    if (!Image || page.For == PageContext::Use::Layout) return PaintEmpty(painter, page);
    painter.save();
    painter.setClipRect(Rect, Qt::IntersectClip);
    painter.fillRect(Rect, Image->HasScale() ? QColor(Qt::black) : page.Look.Background);
    PaintPicture(painter);
    if (ShowObjects) {
        const QTransform toPage = ToPage();
        // Called once for each kind, so that outlines lie below the other objects and each kind
        // can be switched off by its own setting.
        const auto paint = [&](bool outlines) {
            for (const TPageItemObject& object : Image->Objects)
                if (object.IsOutline() == outlines) object.Paint(painter, toPage, Image->PixelSize, page.Look, false);
        };
        if (page.Look.Show3DObjects) {
            painter.save();
            // Outlines must not run into the empty margin beside a picture that doesn't fill its
            // cell. The other objects may, as they are painted after this clip is gone.
            painter.setClipRect(toPage.mapRect(QRectF(Image->Picture.rect())), Qt::IntersectClip);
            paint(true);
            painter.restore();
            PaintScouts(painter, page);
        }
        if (page.Look.ShowObjects) paint(false);
    }
    PaintTexts(painter, page);
    if (Image->HasScale()) PaintRuler(painter, page);
    if (InStack) {  // where the section's own middle is
        const QPointF middle = ToPage().map(QRectF(Image->Picture.rect()).center());
        painter.setPen(QPen(QColor(0, 200, 83), 3));
        painter.drawLine(QPointF(middle.x(), Rect.bottom()), QPointF(middle.x(), Rect.bottom() - 12));
        painter.drawLine(QPointF(Rect.right(), middle.y()), QPointF(Rect.right() - 12, middle.y()));
    }
    // Last inside the cell, so that nothing covers the warning.
    if (!Image->Outdated.isEmpty()) PaintOutdated(painter, page);
    painter.restore();
    PaintFrame(painter, page);
}

/// Across the middle, where nobody overlooks it on paper.
void ImageCell::PaintOutdated(QPainter& painter, const PageContext& page) const {
    // The wrapped text is measured first, with the font already set, because the band's height
    // follows from it: 10 units more above and below, over the full width of the cell.
    painter.setFont(PageFont(page.Look, 0.9, true));
    const int flags = Qt::AlignCenter | Qt::TextWordWrap;
    const QRectF text = painter.boundingRect(Rect.adjusted(12, 8, -12, -8), flags, Image->Outdated);
    painter.fillRect(QRectF(Rect.left(), text.top() - 10, Rect.width(), text.height() + 20), QColor(190, 35, 25, 215));
    painter.setPen(Qt::white);
    painter.drawText(text, flags, Image->Outdated);
}

// Stands in for a cell without a picture, and in layout use for one with a picture too. Paper gets
// nothing at all, not even the frame.
void ImageCell::PaintEmpty(QPainter& painter, const PageContext& page) const {
    using Use = PageContext::Use;
    if (page.For == Use::Paper) return;
    const QColor& font = page.Look.Font;
    painter.fillRect(Rect, QColor(font.red(), font.green(), font.blue(), 14));
    if (page.For == Use::Layout) {
        const QString type = ContentType.isEmpty() ? tr("NOT DEFINED") : ContentType;
        // Cells of a stack leave this out, since their grid writes one size for all of them.
        if (!InStack) PaintSize(painter, page, tr("Auto-populate\ncontent type: ") + type);
    } else if (Rect.width() > 250) {
        painter.setFont(PageFont(page.Look, 0.8));
        painter.setPen(QColor(font.red(), font.green(), font.blue(), 130));
        painter.drawText(Rect, Qt::AlignCenter | Qt::TextWordWrap,
                         ContentType.isEmpty() ? tr("Drag an image here") : ContentType);
    }
    PaintFrame(painter, page);
}

// Needs a transform without rotation, as the scale is read from m11 alone. That scale is the
// number of device pixels for one pixel of the picture.
void ImageCell::PaintPicture(QPainter& painter) const {
    const QTransform toPage = ToPage();
    const QRectF target = toPage.mapRect(QRectF(Image->Picture.rect()));
    painter.setRenderHints(QPainter::SmoothPixmapTransform | QPainter::LosslessImageRendering);
    // The painter looks at four pixels only, which isn't enough for a picture that gets much smaller.
    const double pixels = toPage.m11() * painter.deviceTransform().m11();
    // From here on the picture is shrunk beforehand, with all its pixels counted. At 0.5 a picture
    // 1000 pixels wide becomes one of 500 and is then drawn about one to one.
    if (pixels > 0.7) return painter.drawImage(target, Image->Picture);
    // A very small scale would round to a size of zero and leave no picture to draw, hence at
    // least one pixel each way.
    const QSize size = (QSizeF(Image->Picture.size()) * pixels).toSize().expandedTo({1, 1});
    painter.drawImage(target, Image->Picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
}

void ImageCell::PaintTexts(QPainter& painter, const PageContext& page) const {
    const QRectF inside = Rect.adjusted(12, 8, -12, -8);
    const QColor colour = page.Look.OnImage();
    painter.setFont(PageFont(page.Look, 1, true));
    DrawTextShade(painter, inside, Qt::AlignHCenter | Qt::AlignTop, Image->TopLabel, colour);
    DrawTextShade(painter, inside, Qt::AlignHCenter | Qt::AlignBottom, Image->BottomLabel, colour);
    DrawTextShade(painter, inside, Qt::AlignLeft | Qt::AlignVCenter, Image->LeftLabel, colour);
    DrawTextShade(painter, inside, Qt::AlignRight | Qt::AlignVCenter, Image->RightLabel, colour);

    painter.setFont(PageFont(page.Look, 0.75));
    // A section in a stack shows its distance even when it is 0. A panorama shows it only when it
    // is off the middle curve, and then rounded to whole numbers.
    if (InStack || Image->IsPanorama()) {
        const QString place = Image->DistanceFromStart && (InStack || *Image->DistanceFromStart != 0)
                                  ? QString::number(*Image->DistanceFromStart, 'f', 0)
                                  : QString();
        DrawTextShade(painter, inside, Qt::AlignLeft | Qt::AlignTop, place, colour);
    }
    QStringList info;
    // The comparison below uses the rounded text, so a zoom of 99.6 or 100.4 counts as 100% and
    // isn't mentioned.
    const QString zoom = QString::number(ShownZoom(), 'f', 0) + '%';
    if (InStack && zoom != "100%") info << zoom;  // nobody should measure there with a ruler
    if (page.Look.ShowImageInfo && !InStack && Image->HasScale()) info << tr("Zoom: ") + zoom;
    if (page.Look.ShowImageInfo && !InStack && Image->WindowWidth > 0 && Image->HasScale())
        info << "W/L = " + QString::number(Image->WindowWidth, 'f', 0) + '/' +
                    QString::number(Image->WindowLevel, 'f', 0);
    DrawTextShade(painter, inside, Qt::AlignRight | Qt::AlignTop, info.join('\n'), colour);
}

void ImageCell::PaintRuler(QPainter& painter, const PageContext& page) const {
    // Page units for one pixel, divided by the millimetres that the pixel covers.
    const double mm = PixelOnPage() / Image->PixelSize;  // a patient's millimetre on the page
    const double room = Rect.width() * 0.45 - 40;        // the letter below the picture stands in the middle
    int length = 0;
    // The lengths ascend, so the last one that fits wins. In a cell 800 wide the room is 320; with
    // 10 units to the millimetre, 20 mm takes 200 and fits, while 50 mm would take 500.
    for (const int one : {1, 2, 5, 10, 20, 50, 100})
        if (one * mm <= std::min(room, 1000.)) length = one;
    // Not even one millimetre fits, so there is no ruler.
    if (length == 0) return;
    const QPointF start(Rect.left() + 30, Rect.bottom() - 30);
    QPainterPath ruler(start);
    ruler.lineTo(start + QPointF(length * mm, 0));
    for (int i = 0; i <= length; ++i) {
        // The last mark is a long one whatever the length, so that a ruler of 5 mm has a clear end
        // as well.
        const bool ten = i % 10 == 0 || i == length, five = i % 5 == 0;
        // Drops marks that would run together. With 4 units to the millimetre the fives stand 20
        // apart and stay, but the single millimetres go, as they need 6. The long marks always
        // stay.
        if ((!ten && 5 * mm < 12) || (!five && !ten && mm < 6)) continue;
        ruler.moveTo(start + QPointF(i * mm, 0));
        ruler.lineTo(start + QPointF(i * mm, ten ? -22 : five ? -15 : -9));
    }
    painter.setBrush(Qt::NoBrush);
    // The same path twice: a wide dark line below a thin one in the text colour keeps the ruler
    // readable on bright and dark parts alike.
    painter.setPen(QPen(QColor(0, 0, 0, 170), 6));
    painter.drawPath(ruler);
    painter.setPen(QPen(page.Look.OnImage(), 2));
    painter.drawPath(ruler);
    painter.setFont(PageFont(page.Look, 0.65));
    DrawTextShade(painter, QRectF(start.x() + length * mm + 10, start.y() - 30, 300, 34),
                  Qt::AlignLeft | Qt::AlignBottom, QStringLiteral("%1 mm").arg(length), page.Look.OnImage());
}

// Where other pictures of the report cut this one.

static QPolygonF Course(const std::vector<VolumePoint>& curve, const ImagePlane& plane, const QTransform& toPage) {
    // Takes every fourth point of the curve, so 10 points give those at 0, 4 and 8. A curve that
    // isn't empty gives at least its first point, which the caller relies on when it asks for the
    // line's ends.
    QPolygonF line;
    for (std::size_t i = 0; i < curve.size(); i += 4) line << toPage.map(plane.Convert3D_2D(curve[i]));
    return line;
}

/// The border of a slab along a line.
static QPolygonF Beside(const QPolygonF& line, double distance) {
    // Moves the end of each piece along the piece's normal; the sign of the distance picks the
    // side. The first point has no piece before it, so the border is at least one point shorter
    // than the line.
    QPolygonF border;
    for (int i = 1; i < line.size(); ++i) {
        QLineF across = QLineF(line[i - 1], line[i]).normalVector();
        // Two equal points have no direction and thus no normal.
        if (across.length() == 0) continue;
        across.setLength(std::abs(distance));
        border << line[i] + (across.p2() - across.p1()) * (distance < 0 ? -1 : 1);
    }
    return border;
}

/// The trace of a section, 20 mm long, in pixels of the picture. Null when it has none.
static QLineF Trace(const TListItem& section, const TListItem& picture) {
    const VolumePoint middle = section.Plane.Convert2D_3D(section.Focus);
    // Ten millimetres to each side of the middle. At 0.2 mm per pixel that is 50 pixels, so the
    // whole trace is 100 pixels long.
    const double half = 10 / picture.PixelSize;
    if (picture.IsPanorama()) {
        if (picture.Curve.empty()) return {};
        const auto nearest = std::ranges::min_element(picture.Curve, {}, [&](const VolumePoint& point) {
            const VolumeVector d = point - middle;
            return planner::ScalarProd(d, d);
        });
        // The index of the nearest curve point is taken as the picture's column, and the half
        // moves to the middle of that pixel. The trace stands upright around half the picture's
        // height.
        const double x = double(nearest - picture.Curve.begin()) + 0.5, y = picture.Picture.height() / 2.;
        return {x, y - half, x, y + half};
    }
    VolumeVector along;
    // Two planes meet along the cross product of their normals. With unit normals its length is
    // the sine of the angle between them, so planes less than 30 degrees apart give no trace: the
    // cut would be too flat to mean a line.
    planner::VectorProd(picture.Plane.Normal, section.Plane.Normal, along);
    if (planner::Norm(along) < 0.5) return {};
    QLineF line(picture.Plane.Convert3D_2D(middle), picture.Plane.Convert3D_2D(middle + along));
    const QPointF centre = line.p1();
    line.setLength(half);
    // setLength moved only the second end, so the first is its mirror image about the centre.
    return {centre - (line.p2() - centre), line.p2()};
}

void ImageCell::PaintScouts(QPainter& painter, const PageContext& page) const {
    // Sections don't show each other, and without a scale no length could be converted.
    if (!Image->HasScale() || Image->Stack || Image->ImageType == "CROSS_SECTION") return;
    if (Image->IsPanorama() && Image->DistanceFromStart.value_or(0) != 0) return;
    const QTransform toPage = ToPage();
    painter.setFont(PageFont(page.Look, 0.65));
    painter.setBrush(Qt::NoBrush);
    if (Image->ImageType == "AXIAL") {
        int curves = 0;
        for (const TListItem* const other : page.Shown) {
            if (!other->IsPanorama() || other->Curve.empty()) continue;
            const QPolygonF line = Course(other->Curve, Image->Plane, toPage);
            painter.setPen(QPen(page.Look.Color3D, 4));
            painter.drawPolyline(line);
            painter.setPen(QPen(page.Look.Color3D, 3, Qt::DotLine));
            // Half the thickness lies on each side of the curve: a slab of 10 mm gets its dotted
            // borders 5 mm away, converted to page units.
            if (other->Thickness > 0)
                for (const double side : {-0.5, 0.5})
                    painter.drawPolyline(Beside(line, side * other->Thickness * PixelOnPage() / Image->PixelSize));
            // The labels alternate between the first and last end of the curves, so that those of
            // neighbouring slabs don't cover each other.
            const QPointF end = curves++ % 2 ? line.back() : line.front();
            DrawTextShade(painter, QRectF(end.x() - 50, end.y() + 6, 100, 30), Qt::AlignCenter,
                          QString::number(other->DistanceFromStart.value_or(0), 'f', 0), page.Look.Color3D);
        }
    }
    int count = 0, labels = 0;
    for (const TListItem* const other : page.Shown) {
        const bool section = other->Stack > 0 || other->ImageType == "CROSS_SECTION";
        const bool level =
            other->ImageType == "AXIAL" && (Image->ImageType == "CORONAL" || Image->ImageType == "SAGITTAL");
        if (!section && !level) continue;
        // Counted before any trace is dropped, so the choice depends on the order in page.Shown
        // and not on what fits in this cell. With a density of 5 the 1st, 6th and 11th are
        // numbered; max keeps a density of 0 from dividing by zero.
        const bool numbered = count++ % std::max(1, page.Look.ScoutDensity) == 0;
        const QLineF trace = Trace(*other, *Image);
        if (trace.isNull()) continue;
        const QLineF line = toPage.map(trace);
        // A trace is drawn whole or not at all, as a shortened one would give a wrong place for
        // the section's middle.
        if (!Rect.contains(line.p1()) || !Rect.contains(line.p2())) continue;
        QColor colour = page.Look.Scout;
        if (!numbered) colour.setAlpha(120);  // the picture is seen between them
        painter.setPen(QPen(colour, numbered ? 3 : 1.5));
        painter.drawLine(line);
        // Single sections and axial levels get a line only; a number needs a stack and a distance.
        if (!numbered || !other->Stack || !other->DistanceFromStart) continue;
        // The line is extended by 22 units past one end to place the number there. The first
        // number goes beyond p1, the next beyond p2, which leaves twice the room between numbers
        // at one side.
        QLineF beyond = labels++ % 2 ? line : QLineF(line.p2(), line.p1());
        beyond.setLength(beyond.length() + 22);
        DrawTextShade(painter, QRectF(beyond.p2() - QPointF(50, 15), QSizeF(100, 30)), Qt::AlignCenter,
                      QString::number(*other->DistanceFromStart, 'f', 0), page.Look.Scout);
    }
}
