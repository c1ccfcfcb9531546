/*
 * Places the two lines of other slices within a view, finds the handle near the mouse and paints
 * it all. SetLine clips a line to the view and derives its dots and rings. OnHover and Paint only
 * read these places and the pixel ratio, so SetLine has to run for both lines first, and again
 * after the view or a slice changes. What OnHover finds is lit only once it goes to UpdateHover.
 */
#include "VexelCAD/views/x2DSliceIndicators.h"

#include <QLineF>
#include <QPainter>
#include <cmath>
#include <limits>

#include "VexelCAD/views/DisplayDistance.h"

namespace {

/// In pixels of a usual screen.
constexpr double fromEnd = 50, dot = 5, ring = 7, reach = 10, lineReach = 4, crossing = 16;
constexpr double edge = 34;  // where letters tell the patient's sides

}  // namespace

void x2DSliceIndicators::SetLine(int line, QPointF middle, QPointF direction, QColor color, const QRectF& view,
                                 double pixelRatio) {
    Line& drawn = m_lines[line];
    m_ratio = pixelRatio;
    drawn.color = color;
    drawn.middle = middle;
    // What of the line lies in the view, as multiples of the direction.
    double first = -std::numeric_limits<double>::infinity(), last = -first;
    // Narrows first and last to what lies between two opposite edges. With a middle at 100, a step
    // of 2 and edges at 0 and 400 this leaves -50 to 150. A line parallel to the edges keeps its
    // range, or gets an empty one if it runs outside them.
    const auto clip = [&](double at, double step, double low, double high) {
        if (std::abs(step) < 1e-9) {
            if (at < low || at > high) last = -std::numeric_limits<double>::infinity();
            return;
        }
        // The braces matter: this std::minmax returns copies, while the one with two arguments
        // would return references to temporaries. It sorts because a negative step swaps the
        // edges.
        const auto [from, to] = std::minmax({(low - at) / step, (high - at) / step});
        first = std::max(first, from);
        last = std::min(last, to);
    };
    clip(middle.x(), direction.x(), view.left(), view.right());
    clip(middle.y(), direction.y(), view.top(), view.bottom());
    // Without a direction no clip sets a finite limit to both ends, so the line stays hidden.
    drawn.shown = first < last && std::isfinite(last - first);
    if (!drawn.shown) return;
    const QPointF margin = direction * (edge * m_ratio / std::hypot(direction.x(), direction.y()));
    drawn.from = middle + first * direction + margin;
    drawn.to = middle + last * direction - margin;
    const double length = QLineF(drawn.from, drawn.to).length();
    // Short lines pull their rings closer to the dots: at a ratio of 1, a length of 200 gives 200
    // / 5 = 40 pixels instead of 50.
    const double inside = std::min(fromEnd * m_ratio, length / 5);
    drawn.turns = m_turns && length > 4 * reach * m_ratio;
    const QPointF step = (drawn.to - drawn.from) * (inside / length);
    drawn.rings = {drawn.from + step, drawn.to - step};
}

int x2DSliceIndicators::OnHover(QPointF at, bool lines) const {
    int nearest = Nothing;
    double best = reach * m_ratio;
    const auto look = [&](int handle, QPointF place) {
        const double distance = QLineF(at, place).length();
        // Shrinking best lets the nearest handle of both lines win; on a tie the one looked at
        // first stays.
        if (distance >= best) return;
        best = distance;
        nearest = handle;
    };
    for (int i = 0; i < 2; ++i) {
        const Line& line = m_lines[i];
        if (!line.shown) continue;
        look(2 * i, line.from);
        look(2 * i + 1, line.to);
        if (!line.turns) continue;
        look(4 + 2 * i, line.rings[0]);
        look(5 + 2 * i, line.rings[1]);
    }
    if (nearest != Nothing || !lines) return nearest;
    best = lineReach * m_ratio;
    for (int i = 0; i < 2; ++i) {
        const Line& line = m_lines[i];
        if (!line.shown || QLineF(at, line.middle).length() < crossing * m_ratio) continue;
        const double distance = DisplayDistance({line.from.x(), line.from.y(), 0}, {line.to.x(), line.to.y(), 0},
                                                static_cast<int>(at.x()), static_cast<int>(at.y()));
        if (distance >= best) continue;
        best = distance;
        nearest = 8 + i;
    }
    return nearest;
}

bool x2DSliceIndicators::UpdateHover(int handle) {
    return std::exchange(m_hovered, handle) != handle;
}

void x2DSliceIndicators::Paint(QPainter& painter) const {
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    for (int i = 0; i < 2; ++i) {
        const Line& line = m_lines[i];
        if (!line.shown) continue;
        painter.setPen(QPen(line.color, (m_hovered == 8 + i ? 3 : 1) * m_ratio));
        painter.drawLine(line.from, line.to);
        if (!m_handles) continue;
        const auto color = [&](int handle) { return handle == m_hovered ? QColor(Qt::white) : line.color; };
        // Dots are filled without an outline. The rings below and the next line each set their own
        // pen again.
        painter.setPen(Qt::NoPen);
        for (const int end : {0, 1}) {
            painter.setBrush(color(2 * i + end));
            painter.drawEllipse(end ? line.to : line.from, dot * m_ratio, dot * m_ratio);
        }
        painter.setBrush(QColor(0, 0, 0, 90));
        for (const int end : {0, 1}) {
            if (!line.turns) continue;
            painter.setPen(QPen(color(4 + 2 * i + end), 2 * m_ratio));
            painter.drawEllipse(line.rings[end], ring * m_ratio, ring * m_ratio);
        }
    }
    painter.restore();
}
