#pragma once

#include <QColor>
#include <QPolygonF>

#include "VexelCAD/document/xMeasures.h"

class QPainter;
class xViewWidget;

/// A measurement as one view shows it: handles that keep their size on the screen, lines between them, and beside them
/// what it says. Places are those on the widget.
class MeasurePicture {
public:
    MeasurePicture(const xMeasure& measure, const xViewWidget& view);

    /// Only in views of its kind, and of the slices only in the one where it was placed.
    static bool IsSeen(const xMeasure& measure, const xViewWidget& view);

    /// `hovered`: the handle that is lit, or -1.
    void Paint(QPainter& painter, int hovered) const;
    /// The number of the handle there; that of all handles for the text; -1 for neither.
    int Find(QPointF at) const;

private:
    void AddArc(const std::vector<ml::vec3f>& places, const xViewWidget& view);
    QPointF GetAside() const;
    void PaintHandle(QPainter& painter, int number) const;
    void PaintText(QPainter& painter) const;

    const TCADObjectType m_type;
    const QColor m_color;
    const double m_scale, m_handle;
    QPolygonF m_places, m_arc;
    QString m_text;
    QPointF m_anchor;
    QRectF m_label;
};
