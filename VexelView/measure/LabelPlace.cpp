#include "VexelView/measure/LabelPlace.h"

#include <cmath>

/// Whether a segment touches a rectangle: clips its parameter by each pair of sides.
static bool Touches(const QPointF& a, const QPointF& b, const QRectF& rect) {
    const double from[2] = {a.x(), a.y()}, way[2] = {b.x() - a.x(), b.y() - a.y()};
    const double low[2] = {rect.left(), rect.top()}, high[2] = {rect.right(), rect.bottom()};
    double enter = 0, leave = 1;
    for (int axis = 0; axis < 2; ++axis) {
        if (std::abs(way[axis]) < 1e-9) {
            if (from[axis] < low[axis] || from[axis] > high[axis]) return false;
            continue;
        }
        const double t0 = (low[axis] - from[axis]) / way[axis], t1 = (high[axis] - from[axis]) / way[axis];
        enter = std::max(enter, std::min(t0, t1));
        leave = std::min(leave, std::max(t0, t1));
    }
    return enter <= leave;
}

bool Covers(const QRectF& rect, const QPolygonF& measured, bool closed) {
    for (int i = 1; i < measured.size(); ++i) {
        if (Touches(measured[i - 1], measured[i], rect)) return true;
    }
    return closed &&
           (Touches(measured.last(), measured.first(), rect) || measured.containsPoint(rect.center(), Qt::OddEvenFill));
}

QRectF PlaceLabel(const QSizeF& size, const QPolygonF& measured, bool closed, const QPointF& target, const QRectF& view,
                  const QList<QPolygonF>& others, double gap) {
    // Starts are the middles of the sides. An outline of many points is judged by the box around it.
    QPolygonF starts;
    const QPolygonF around = closed ? QPolygonF(measured.boundingRect()) : measured;
    for (int i = 1; i < around.size(); ++i) starts << (around[i - 1] + around[i]) / 2;
    starts << target;

    QRectF best;
    double least = HUGE_VAL;
    for (const QPointF& start : starts) {
        for (int place = 0; place < 16 * 4; ++place) {
            const double angle = place % 16 * M_PI / 8, x = std::cos(angle), y = -std::sin(angle);
            // Far enough that the box ends at the gap, whichever way it lies.
            const double reach = gap + place / 16 * size.height() +
                                 std::min(std::abs(x) > 1e-9 ? size.width() / 2 / std::abs(x) : HUGE_VAL,
                                          std::abs(y) > 1e-9 ? size.height() / 2 / std::abs(y) : HUGE_VAL);
            QRectF box(QPointF(), size);
            box.moveCenter(start + QPointF(x, y) * reach);
            double cost = std::hypot(box.center().x() - target.x(), box.center().y() - target.y());
            if (cost >= least - 0.5) continue;  // the first of equals stays, so that labels don't jump
            const QRectF room = box.adjusted(-gap / 2, -gap / 2, gap / 2, gap / 2);
            if (!view.contains(box)) cost += 1e6;
            if (Covers(room, measured, closed)) cost += 1e5;
            for (const QPolygonF& other : others) {
                if (Covers(room, other, false)) cost += other.isClosed() ? 5e4 : 1e4;  // a label is worse than a line
            }
            if (cost < least - 0.5) least = cost, best = box;
        }
    }
    return best;
}
