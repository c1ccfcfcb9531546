#pragma once

#include <QString>
#include <limits>

#include "VexelView/views/viewTypes.h"

class TObject3D;
class xActiveTool;
class xViewWidgetBase;

/// The best answer so far when tools compete for what lies under the mouse.
struct xToolPickResult {
    double Distance = std::numeric_limits<double>::max();  ///< device pixels; 0 is a direct hit
    bool Picked = false;
    xActiveTool* Tool = nullptr;

    void Reset() { *this = {}; }
};

/// Base of the tools that turn mouse and keys in the views into changes of the plan. Positions are device
/// pixels from the lower left corner of the view. Handlers return true when they used the event, which
/// keeps it from the tools behind and from the view.
class xActiveTool {
public:
    xActiveTool() = default;
    virtual ~xActiveTool() = default;
    xActiveTool(const xActiveTool&) = delete;
    xActiveTool& operator=(const xActiveTool&) = delete;

    virtual bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnMouseMiddleBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnMouseMiddleEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnMouseWheel(double notches, TToolModifierKeys keys, xViewWidgetBase* view);
    /// Keys by their X11 names: "Delete", "space", "a".
    virtual bool OnKeyPress(const QString& key, TToolModifierKeys keys, xViewWidgetBase* view);
    virtual bool OnKeyRelease(const QString& key, TToolModifierKeys keys, xViewWidgetBase* view);
    /// The 3-D mouse moved. What no tool uses moves the camera.
    virtual bool OnTDxMotionEvent(xViewWidgetBase* view);
    virtual bool OnPick(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view, xToolPickResult& result);

    /// A tool that draws in the views makes its objects on Shown and Rendered and drops them on Destroyed.
    virtual void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event);
    virtual void UpdateIcons(xViewWidgetBase* view);

    virtual void SetVisibility(bool visible) { m_visible = visible; }
    bool GetVisibility() const { return m_visible; }
    /// An item goes: forget it.
    virtual void DeleteFromItem(TObject3D* item);

protected:
    bool m_leftDrag = false;
    bool m_rightDrag = false;
    bool m_middleDrag = false;
    bool m_visible = false;
};
