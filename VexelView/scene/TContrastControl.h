#pragma once

#include <QPoint>

#include "VexelView/scene/TControl3D.h"

class QMouseEvent;

/// Changes grey-value window and level: width with horizontal drags, level with vertical ones.
class TContrastControl : public TControl3D {
    Q_OBJECT

public:
    explicit TContrastControl(PlannerHost& host);

    void LayoutChanged() override;
    void SetContrastWL(double window, double level);
    void ShiftWindowLW(double window, double level, IxPlannerView* sender);

    // Drags on a 3-D view. True when the control took the event; a press with Ctrl also switches it on.
    bool MousePressOn3D(const QMouseEvent& event);
    bool MouseMoveOn3D(const QMouseEvent& event, IxPlannerView3D& view);
    bool MouseUpOn3D(IxPlannerView3D& view);

private:
    QPoint m_press;
};
