#pragma once

#include <vtkInteractorStyleTrackballCamera.h>

#include "VexelView/views/viewTypes.h"

class TContrastControl;
class TCoordinateSystem;
class ViewHost;
class xActiveTool;
class xViewWidgetBase;

/// The road from mouse, wheel and keys of a view to the planner. Each event is offered to the tools first. What
/// they leave turns, pans or zooms the camera, moves the crosshair, or opens the context menu.
class xCInteractorStyle : public vtkInteractorStyleTrackballCamera {
public:
    static xCInteractorStyle* New();
    vtkTypeMacro(xCInteractorStyle, vtkInteractorStyleTrackballCamera);

    void SetView(xViewWidgetBase* view) { m_view = view; }
    TToolModifierKeys ModifierKeys() const;

    enum class Motion { None, Rotate, Pan, Zoom };
    /// What mouse moves do to this view's camera until further notice.
    void SetMotion(Motion motion) { m_motion = motion; }
    Motion GetMotion() const { return m_motion; }
    /// One step of the motion, in device pixels.
    void OnZoomPanMove(int dx, int dy);
    /// Moves the crosshair to what lies under the mouse.
    void MPROriginUnderCursor(int x, int y);

    void OnMouseMove() override;
    void OnLeftButtonDown() override;
    void OnLeftButtonUp() override;
    void OnMiddleButtonDown() override;
    void OnMiddleButtonUp() override;
    void OnRightButtonDown() override;
    void OnRightButtonUp() override;
    void OnMouseWheelForward() override { OnWheel(1); }
    void OnMouseWheelBackward() override { OnWheel(-1); }
    void OnKeyPress() override;
    void OnKeyRelease() override;
    void OnChar() override {}  // VTK's own shortcuts
    void OnEnter() override {}
    void OnLeave() override {}

protected:
    ViewHost& Host() const;
    TCoordinateSystem* Cross() const;
    /// To the crosshair and the tools. True when one used it.
    bool OfferWheel(double notches);

    xViewWidgetBase* m_view = nullptr;

private:
    using DragHandler = bool (xActiveTool::*)(int, int, TToolModifierKeys, xViewWidgetBase*);

    TContrastControl* WindowLevel() const;
    /// Marks a point where two data sets are matched by points. False when they aren't.
    bool MatchPoint();
    /// Offers a press to the tools; true when one took it, and with it the drag that follows.
    bool Press(DragHandler handler);
    bool Release(DragHandler handler);
    bool IsClick(int tolerance) const;
    void StartMotion(Motion motion);
    void EndMotion();
    void ShowPointer();
    void ShowDensity(int x, int y);  ///< of the CT under the cursor
    void OnWheel(double notches);

    Motion m_motion = Motion::None;
    bool m_left = false, m_right = false, m_middle = false;
    bool m_taken = false;  // a tool holds the drag
    bool m_space = false;  // the bar is held
    int m_press[2] = {0, 0};
};
