#pragma once

#include <QPolygonF>

#include "VexelView/scene/ObjectTypes.h"
#include "VexelView/views/ViewSprite.h"

class xViewWidgetBase;

/// A measurement as a view draws it, in device pixels, y downwards.
struct MeasurementLook {
    TObjectType Kind = _BASE_OBJECT;
    QPolygonF Points;
    bool Closed = false;
    bool Selected = false;
    int Hot = -1;  ///< the point under the mouse
    QString Text;  ///< empty: no label yet
    bool LabelMoved = false;
    QPointF LabelPlace;  ///< its lower left corner, where the user put it
};

/// Points, lines and label of one measurement in one view. Sizes on the screen don't depend on the zoom.
class MeasurementMarks : public ViewItem {
public:
    explicit MeasurementMarks(xViewWidgetBase& view);

    /// `others`: lines that the label had better leave free.
    void Show(const MeasurementLook& look, const QList<QPolygonF>& others);
    void Hide();
    /// Empty while there is none.
    QRectF LabelRect() const { return m_labelRect; }
    const QPolygonF& Points() const { return m_look.Points; }

    void Paint(QPainter& painter, int height) const override;

private:
    xViewWidgetBase& m_view;
    ViewSprite m_label;
    MeasurementLook m_look;
    QRectF m_labelRect;
};
