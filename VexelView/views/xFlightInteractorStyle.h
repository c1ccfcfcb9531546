#pragma once

#include <QTimer>

#include "VexelView/views/xCInteractorStyle.h"

/// Flies the camera through the volume: ahead while the left button is held, back with the right one, and towards the
/// mouse. Along the panoramic curve where the layout has one.
class xFlightInteractorStyle : public xCInteractorStyle {
public:
    static xFlightInteractorStyle* New();
    vtkTypeMacro(xFlightInteractorStyle, xCInteractorStyle);

    void OnMouseMove() override;
    void OnLeftButtonDown() override { Fly(1); }
    void OnLeftButtonUp() override { Land(1); }
    void OnRightButtonDown() override { Fly(-1); }
    void OnRightButtonUp() override { Land(-1); }
    void OnMouseWheelForward() override { OfferWheel(1); }
    void OnMouseWheelBackward() override { OfferWheel(-1); }

protected:
    xFlightInteractorStyle();

private:
    void Fly(int direction);
    void Land(int direction);
    void Step();

    QTimer m_timer;
    int m_direction = 0;
};
