#pragma once

#include <QList>
#include <QPolygonF>
#include <QRectF>

/// Whether the rectangle lies over an outline, or over the inside of a closed one.
bool Covers(const QRectF& rect, const QPolygonF& measured, bool closed);

/// Where a label of this size fits beside what it measures: as near to `target` as can be, inside the view, not over
/// the measured places and if possible over none of the other lines. `closed`: the inside of the outline is measured
/// too. All in pixels, y downwards.
QRectF PlaceLabel(const QSizeF& size, const QPolygonF& measured, bool closed, const QPointF& target, const QRectF& view,
                  const QList<QPolygonF>& others, double gap);
