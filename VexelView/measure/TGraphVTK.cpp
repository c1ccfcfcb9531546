/*
 * Draws the densities under a measured line as a graph on the view and marks the selected sample
 * on the line. UpdateGraphInfo samples the slice, hands the values to SetAxis and then places the
 * marker; Paint draws from the stored values. SetPosition derives the graph's size from the view,
 * and MouseOn, MouseMove and Paint use that same rectangle. m_left and m_top are the upper left
 * corner of the curve itself, inside the room kept for the numbers.
 */
#include "VexelView/measure/TGraphVTK.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/measure/SliceReader.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/cursors.h"

static constexpr int MarkerSize = 11;

/// Room for the numbers, in pixels: at the left, and above and below the curve.
static int NumberWidth() {
    return int(44 * xViewWidgetParams::sPixelRatio);
}
static int Border() {
    return int(12 * xViewWidgetParams::sPixelRatio);
}

TGraphVTK::TGraphVTK(xViewWidgetBase& view) : ViewItem(view), m_view(view), m_marker(view) {
    m_marker.SetImage(HandlePicture(int(MarkerSize * xViewWidgetParams::sPixelRatio), Qt::magenta));
}

// With a view 900 pixels wide and a pixel ratio of 1, the curve takes 300 by 200 and the whole
// graph 356 by 224.
QSize TGraphVTK::Size() const {
    const int width = m_view.DisplaySize().width() / 3;
    return {width + NumberWidth() + Border(), 2 * width / 3 + 2 * Border()};
}

void TGraphVTK::SetPosition(int left, int top) {
    const QSize view = m_view.DisplaySize();
    m_width = view.width() / 3;
    m_height = 2 * m_width / 3;
    // The inner std::max keeps the upper limit from falling below the lower one in a narrow view,
    // which std::clamp doesn't allow. In a view 900 wide at ratio 1, the curve's left edge stays
    // between 44 and 588.
    m_left =
        std::clamp(left + NumberWidth(), NumberWidth(), std::max(NumberWidth(), view.width() - m_width - Border()));
    // y runs upwards, so the lower limit leaves room for the curve and the border beneath it. In a
    // view that is too low for both, std::min keeps the limits in order.
    m_top = std::clamp(top - Border(), std::min(m_height + Border(), view.height()), view.height());
}

void TGraphVTK::UpdateGraphInfo(const VolumePoint& start, const VolumePoint& end) {
    const double length = views::Length(end - start);
    // A length of 10.4 gives 11 samples. A line shorter than one unit gives just one and is left
    // out like a line without length.
    const int count = int(length + 1);
    if (length <= 1e-5 || count < 2) return;
    const SliceReader slice(m_view);
    const int air = m_view.Volume()->ScalarRange()[0];
    std::vector<double> values;
    for (int i = 0; i < count; ++i) {
        const QPointF pixel = slice.Pixel(start + (end - start) * (double(i) / count));
        // Dividing by count puts the last sample one step before the end of the line. Where the
        // slice has no value, the first value of the volume's scalar range stands in.
        values.push_back(slice.At(int(std::lround(pixel.x())), int(std::lround(pixel.y()))).value_or(air));
    }
    SetAxis(std::move(values));
    // SetAxis has already limited the selection to the new samples. The highest index is the
    // length rounded down, 10 for 10.4, so the marker can't pass the end of the line.
    const VolumePoint chosen = start + views::Unit(end - start) * m_selected;
    const DisplayPoint at = m_view.SceneToDisplay(chosen);
    m_marker.SetPosition(at.v[0] - m_marker.Width() / 2.0, at.v[1] - m_marker.Height() / 2.0);
    m_marker.SetVisible(true);
}

// An empty list keeps the old curve. Otherwise the selection is set again, because the new curve
// may be shorter than the index it held.
void TGraphVTK::SetAxis(std::vector<double> values) {
    if (values.empty()) return;
    m_values = std::move(values);
    SetSelectedPoint(m_selected);
}

void TGraphVTK::SetSelectedPoint(int index) {
    m_selected = std::clamp(index, 0, std::max(0, int(m_values.size()) - 1));
}

bool TGraphVTK::MouseOn(double x, double y) const {
    return m_left < x && x < m_left + m_width && m_top - m_height < y && y < m_top;
}

void TGraphVTK::MouseMove(int x) {
    // Reverses the horizontal scale of Paint: with 60 samples over 300 pixels, 150 pixels from the
    // left edge selects sample 30. Positions beside the graph end up at the first or last sample.
    // The marker on the line moves at the next UpdateGraphInfo.
    SetSelectedPoint(int((x - m_left) * double(m_values.size()) / std::max(1, m_width)));
}

void TGraphVTK::Paint(QPainter& painter, int height) const {
    if (m_values.empty()) return;
    const double ratio = xViewWidgetParams::sPixelRatio;
    const auto [least, most] = std::minmax_element(m_values.begin(), m_values.end());
    // The lower limit avoids a division by zero when the values are all equal; the curve then runs
    // along the bottom.
    const double low = *least, range = std::max(*most - low, 1e-5);
    const auto at = [&](int i) {
        return QPointF(double(i) * m_width / double(m_values.size()),
                       m_height * (1 - (m_values[std::size_t(i)] - low) / range));
    };
    const int margin = NumberWidth(), border = Border();
    const QRectF box(-margin, -border, m_width + margin + border, m_height + 2 * border);
    painter.save();
    // Turns the upward y of the stored position into the painter's downward one. From here on, 0
    // is the top of the curve and m_height its bottom line.
    painter.translate(m_left, height - m_top);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(16, 20, 26, 190));
    painter.drawRoundedRect(box, 4 * ratio, 4 * ratio);

    painter.setPen(QPen(Qt::white, ratio));
    painter.setBrush(Qt::NoBrush);
    painter.drawPolyline(
        QPolygonF(QVector<QPointF>{{0, 0}, {0, double(m_height)}, {double(m_width), double(m_height)}}));
    QPolygonF curve;
    for (int i = 0; i < int(m_values.size()); ++i) curve << at(i);
    painter.setPen(QPen(Qt::white, 1.5 * ratio, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(curve);
    const QPointF chosen = at(m_selected);
    painter.setPen(QPen(Qt::magenta, 1.5 * ratio));
    painter.drawLine(chosen, QPointF(chosen.x(), m_height));

    painter.setFont(ViewFont(12));
    painter.setPen(Qt::white);
    const double line = painter.fontMetrics().height();
    const auto number = [&](double value, double y) {
        painter.drawText(QRectF(-margin, y - line / 2, margin - 4 * ratio, line), Qt::AlignRight | Qt::AlignVCenter,
                         QString::number(int(value)));
    };
    number(*most, 0);
    number((low + *most) / 2, m_height / 2.0);
    number(low, m_height);
    // The selected value stands on the side with more room.
    const bool right = chosen.x() < m_width / 2.0;
    // Puts the text just above the sample, but keeps it between the top of the curve and its
    // bottom line.
    const double top = std::clamp(chosen.y() - line, 0.0, m_height - line);
    painter.setFont(ViewFont(13, true));
    painter.setPen(QColor(255, 130, 255));
    // The text is 100 wide and keeps a gap of 5 to the line on either side, so the left one starts
    // at -105.
    painter.drawText(QRectF(chosen.x() + (right ? 5 : -105) * ratio, top, 100 * ratio, line),
                     right ? Qt::AlignLeft : Qt::AlignRight, QString::number(int(m_values[std::size_t(m_selected)])));
    painter.restore();
}
