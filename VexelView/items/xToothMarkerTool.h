#pragma once

#include "VexelView/views/xActiveTool.h"

class TItem3DCollection;
class ViewHost;

/// Marks the teeth whose numbers the plan was given: the next one's mark follows the mouse over the 3-D view, and a
/// click leaves it there. Escape ends it early.
class xToothMarkerTool : public xActiveTool {
public:
    xToothMarkerTool(ViewHost& host, TItem3DCollection& items) : m_host(host), m_items(items) {}

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnKeyPress(const QString& key, TToolModifierKeys keys, xViewWidgetBase* view) override;

private:
    void Finish(xViewWidgetBase* view);

    ViewHost& m_host;
    TItem3DCollection& m_items;
    int m_press[2] = {-100, -100};
};
