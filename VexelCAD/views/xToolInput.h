#pragma once

#include <limits>

#include "VexelCAD/document/observers/DocumentTypes.h"

class xViewWidget;

/// The keys held during a mouse event, each combination with a number of its own.
enum class TModifierKeys : int { None = 0, Shift = 1, Control = 3, ShiftControl = 4, Alt = 5 };

/// What the views tell a tool. Positions are in device pixels from the lower left corner. A handler that returns true
/// has used the event; the camera then stays where it is.
class xToolInput {
public:
    virtual ~xToolInput() = default;
    /// From the camera to the handle under the mouse. Infinite: there is none, or it doesn't matter how near it is.
    virtual double GetCameraDistance(int, int, const xViewWidget*) const {
        return std::numeric_limits<double>::infinity();
    }
    virtual bool OnMouseMove(int, int, int /*lastX*/, int /*lastY*/, TModifierKeys, xViewWidget*) { return false; }
    virtual bool OnMouseLeftBeginDrag(int, int, TModifierKeys, xViewWidget*) { return false; }
    virtual bool OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) { return false; }
    virtual bool OnMouseRightBeginDrag(int, int, TModifierKeys, xViewWidget*) { return false; }
    virtual bool OnMouseRightEndDrag(int, int, TModifierKeys, xViewWidget*) { return false; }
    virtual bool OnMouseWheel(double /*steps*/, TModifierKeys, xViewWidget*) { return false; }
    virtual bool OnKeyPress(int /*Qt::Key*/, bool /*autoRepeat*/, TModifierKeys, xViewWidget*) { return false; }
    virtual bool OnKeyRelease(int /*Qt::Key*/, bool /*autoRepeat*/, TModifierKeys, xViewWidget*) { return false; }
    virtual void OnEnter(xViewWidget*) {}
    virtual void OnLeave(xViewWidget*) {}
};
