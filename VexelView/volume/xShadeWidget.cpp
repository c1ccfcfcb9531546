/*
 * Shows a curve of opacity and colour over a range of intensities and lets the mouse edit it. The
 * points lie in one vector that runs from left to right: Place maps a point to the widget and Move
 * maps the mouse back, so painting, hit testing and dragging agree. A left press finds or inserts
 * a point and starts a drag that lasts until the release; each edit by the user emits
 * colorsChanged. The range has to be set before the points, since the full format pins the two
 * ends to it only when the points arrive.
 */
#include "VexelView/volume/xShadeWidget.h"

#include <QColorDialog>
#include <QMenu>
#include <QMouseEvent>
#include <QPainter>
#include <QPainterPath>
#include <cmath>

#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xError.h"

static double Radius() {
    return adjustHeight(11) / 2.0;
}

static QColor ColorOf(const TVolumeOptionsPoint& point) {
    const auto part = [](double value) { return std::clamp(value, 0.0, 1.0); };
    return QColor::fromRgbF(part(point.Red), part(point.Green), part(point.Blue));
}

xShadeWidget::xShadeWidget(QWidget* parent) : QWidget(parent) {
    // Without tracking, move events come only while a button is held, and the cursor could not
    // change over a handle.
    setMouseTracking(true);
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Minimum);
}

void xShadeWidget::SetIntensityRange(const std::array<int, 2>& range) {
    // Place divides by the width of the range, so it is kept at 1 or more: {500, 500} becomes
    // {500, 501}.
    m_range = {range[0], std::max(range[1], range[0] + 1)};
    update();
}

void xShadeWidget::SetHistogram(const std::array<int, 64>& histogram, int fullest) {
    m_histogram = histogram;
    m_fullest = fullest;
    update();
}

void xShadeWidget::SetSmallFormat() {
    m_small = true;
    setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
}

QSize xShadeWidget::minimumSizeHint() const {
    return {0, int(m_small ? adjustHeight(20) + fontMetrics().height() + 2 : adjustHeight(150))};
}

// The small format keeps the room below the strip for its labels, so places are worked out from
// this height and not from the widget's.
double xShadeWidget::Strip() const {
    return m_small ? adjustHeight(20) : height();
}

void xShadeWidget::SetVolumeOptionsPoints(const std::vector<TVolumeOptionsPoint>& points) {
    // m_dragged is an index into m_points, so a new list in mid-drag could leave it at another
    // point or past the end.
    if (points.empty() || IsDragging()) return;  // what the user drags comes back by way of the volume
    m_points = points;
    if (!m_small) {
        m_points.front().Intensity = m_range[0];
        m_points.back().Intensity = m_range[1];
    }
    update();
}

std::array<int, 2> xShadeWidget::Window() const {
    // With fewer than four points there are no two inner ones besides the ends, and the result is
    // {0, 0}.
    if (m_points.size() < 4) return {};
    return {m_points[1].Intensity, m_points[m_points.size() - 2].Intensity};
}

// Points and their places. Equal steps of height are seen as equal steps of opacity when it grows with the fourth
// power.

bool xShadeWidget::IsHandle(int index) const {
    return !m_small || (m_points.size() >= 4 && (index == 1 || index == int(m_points.size()) - 2));
}

QPointF xShadeWidget::Place(int index) const {
    const TVolumeOptionsPoint& point = m_points[index];
    const double x = (point.Intensity - m_range[0]) / double(m_range[1] - m_range[0]);
    // An opacity of 0.0625 has the fourth root 0.5 and is drawn at half height.
    const double up = m_small ? 0.5 : std::sqrt(std::sqrt(std::clamp(point.Alpha, 0.0, 1.0)));
    // The outer ones stay in sight.
    const double edge = Radius() + 1;
    return {edge + std::clamp(x, 0.0, 1.0) * (width() - 2 * edge), edge + (Strip() - 2 * edge) * (1 - up)};
}

int xShadeWidget::At(const QPointF& place) const {
    int nearest = -1;
    // The reach of a handle is a little more than its radius. It shrinks to the distance of each
    // hit, so the nearest handle wins; at equal distances it is the later one, which is painted on
    // top.
    double least = Radius() + 2;
    for (int i = 0; i < int(m_points.size()); ++i) {
        const QPointF away = Place(i) - place;
        if (!IsHandle(i) || std::hypot(away.x(), away.y()) > least) continue;
        least = std::hypot(away.x(), away.y());
        nearest = i;
    }
    return nearest;
}

void xShadeWidget::Move(int index, const QPointF& place) {
    TVolumeOptionsPoint& point = m_points[index];
    const double edge = Radius() + 1;
    // The reverse of Place. The lower limit of 1 keeps a very narrow widget from dividing by zero.
    const double part = std::clamp((place.x() - edge) / std::max(1.0, width() - 2 * edge), 0.0, 1.0);
    const int last = int(m_points.size()) - 1, value = int(std::lround(m_range[0] + part * (m_range[1] - m_range[0])));
    if (m_small) {
        // All points between the handles keep their share of the window.
        const int other = index == 1 ? last - 1 : 1;
        const int fixed = m_points[other].Intensity, from = point.Intensity;
        // The handles stay at least 1 apart, so they can't cross and the division below keeps a
        // divisor other than 0.
        const int to = index == 1 ? std::min(value, fixed - 1) : std::max(value, fixed + 1);
        // With the lower handle fixed at 0 and the upper one dragged from 100 to 200, a point at
        // 25 goes to 25 * 200 / 100 = 50. The loop overwrites the dragged point too, which is why
        // from is a copy.
        for (int i = 1; i < last && from != fixed; ++i)
            m_points[i].Intensity =
                fixed + int(std::lround((m_points[i].Intensity - fixed) * double(to - fixed) / double(from - fixed)));
    } else {
        // The end points move only up and down. The others stop at their neighbours, which keeps
        // the list in order.
        if (index > 0 && index < last)
            point.Intensity = std::clamp(value, m_points[index - 1].Intensity, m_points[index + 1].Intensity);
        // The fourth power undoes the root in Place: half height gives 0.5^4 = 0.0625.
        point.Alpha = std::pow(std::clamp(1 - (place.y() - edge) / std::max(1.0, height() - 2 * edge), 0.0, 1.0), 4);
    }
    update();
    emit colorsChanged();
}

// The mouse.

void xShadeWidget::mousePressEvent(QMouseEvent* event) {
    int hit = At(event->localPos());
    if (event->button() == Qt::RightButton) {
        if (hit >= 0) Choose(hit, event->globalPos());
        return;
    }
    if (event->button() != Qt::LeftButton) return;
    if (hit < 0 && !m_small && m_points.size() >= 2) {
        // The search starts at 1 and stops at the last point at the latest, so a new point lands
        // between two others and the ends remain the ends.
        hit = 1;
        while (hit < int(m_points.size()) - 1 && Place(hit).x() < event->localPos().x()) ++hit;
        // The neighbour's intensity is only a start; Move puts the point under the mouse before
        // this handler returns.
        m_points.insert(m_points.begin() + hit, {m_points[hit - 1].Intensity, 0, 1, 1, 1});
    }
    if (hit < 0) return;
    m_dragged = hit;
    Move(hit, event->localPos());
}

void xShadeWidget::mouseMoveEvent(QMouseEvent* event) {
    if (IsDragging()) return Move(m_dragged, event->localPos());
    setCursor(At(event->localPos()) < 0 ? Qt::ArrowCursor : Qt::PointingHandCursor);
}

void xShadeWidget::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton || !IsDragging()) return;
    // Cleared before the signal, so that a listener who asks IsDragging learns that no more
    // changes of this drag follow.
    m_dragged = -1;
    emit colorsChanged();
}

void xShadeWidget::Choose(int index, const QPoint& global) {
    if (m_small || index == 0 || index == int(m_points.size()) - 1) return changeColor(index);
    QMenu menu;
    menu.addAction(tr("Change color"), this, [=, this] { changeColor(index); });
    menu.addAction(tr("Delete point"), this, [=, this] { deletePoint(index); });
    menu.exec(global);
}

void xShadeWidget::changeColor(int index) {
    const QColor color = QColorDialog::getColor(ColorOf(m_points[index]), window());
    // The dialog runs its own event loop, in which the list may have been replaced by a shorter
    // one. A cancelled dialog gives an invalid colour.
    if (!color.isValid() || index >= int(m_points.size())) return;
    m_points[index].Red = color.redF();
    m_points[index].Green = color.greenF();
    m_points[index].Blue = color.blueF();
    update();
    emit colorsChanged();
}

void xShadeWidget::deletePoint(int index) {
    if (m_points.size() <= 4) {
        xError::ShowError(tr("Can not delete point: you need to have at least 4 points."), tr("Warning"), false,
                          window());
        return;
    }
    m_points.erase(m_points.begin() + index);
    update();
    emit colorsChanged();
}

// Painting.

void xShadeWidget::paintEvent(QPaintEvent*) {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    const double w = width(), h = Strip();
    QLinearGradient colors(0, 0, w, 0);
    for (int i = 0; i < int(m_points.size()); ++i) colors.setColorAt(Place(i).x() / w, ColorOf(m_points[i]));
    painter.fillRect(QRectF(0, 0, w, h), colors);
    if (!m_small) {
        QLinearGradient fade(0, 0, 0, h);
        fade.setColorAt(0, Qt::transparent);
        fade.setColorAt(1, Qt::black);
        painter.fillRect(rect(), fade);
    }
    if (!m_small && m_fullest > 0) {
        const auto bar = [&](int i) {
            // A bin half as full as the fullest one reaches half the height, and larger counts are
            // cut off at the top.
            return QPointF(w * (i + 0.5) / 64, h * (1 - std::min(1.0, m_histogram[i] / double(m_fullest))));
        };
        QPainterPath curve(QPointF(0, bar(0).y()));
        for (int i = 0; i < 63; ++i) {
            const double middle = (bar(i).x() + bar(i + 1).x()) / 2;
            // Both control points lie midway between the bins at the heights of their ends, so the
            // curve is level at each bin and doesn't overshoot.
            curve.cubicTo({middle, bar(i).y()}, {middle, bar(i + 1).y()}, bar(i + 1));
        }
        painter.setPen(QPen(QColor(0, 255, 0, 110), 2));
        painter.drawPath(curve);
    }
    if (!m_small) {
        QPolygonF line;
        for (int i = 0; i < int(m_points.size()); ++i) line << Place(i);
        painter.setPen(QPen(QColor(255, 255, 255, 127), 2));
        painter.drawPolyline(line);
    }
    // Labels that would run into each other are left out.
    QList<QRectF> taken;
    const double text = fontMetrics().height();
    for (int i = 0; i < int(m_points.size()); ++i) {
        if (!IsHandle(i)) continue;
        const QPointF at = Place(i);
        const QColor color = ColorOf(m_points[i]);
        painter.setBrush(color);
        painter.setPen(QPen(qGray(color.rgb()) >= 126 ? Qt::black : Qt::white, 2));
        painter.drawEllipse(at, Radius(), Radius());
        const QString value = QString::number(m_points[i].Intensity);
        QRectF label(0, 0, fontMetrics().horizontalAdvance(value) + 4, text);
        label.moveCenter({at.x(), m_small ? height() - text / 2 : at.y() + Radius() + text / 2 + 1});
        // The inner max keeps the upper limit from falling below 0 when a label is wider than the
        // widget, as std::clamp needs ordered limits.
        label.moveLeft(std::clamp(label.left(), 0.0, std::max(0.0, w - label.width())));
        if (label.bottom() > height()) label.moveBottom(at.y() - Radius() - 1);
        // The handle is drawn by now, so only its text is dropped; points further left in the list
        // have precedence.
        if (std::any_of(taken.begin(), taken.end(), [&](const QRectF& one) { return one.intersects(label); })) continue;
        taken << label;
        if (!m_small) {
            painter.setPen(Qt::black);
            painter.drawText(label.translated(1, 1), Qt::AlignCenter, value);
        }
        painter.setPen(m_small ? palette().color(QPalette::WindowText) : QColor(Qt::white));
        painter.drawText(label, Qt::AlignCenter, value);
    }
    painter.setRenderHint(QPainter::Antialiasing, false);
    painter.setBrush(Qt::NoBrush);
    painter.setPen(QColor(146, 146, 146));
    painter.drawRect(QRectF(0, 0, w - 1, h - 1));
}
