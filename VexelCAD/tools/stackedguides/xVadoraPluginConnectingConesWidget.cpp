/*
 * Adds choosing and dragging of standing cones to the placing tool. A press on a cone chooses it,
 * the first move hands it over through Taken, and the release puts it down; other mouse actions go
 * to the base class.
 */
#include "VexelCAD/tools/stackedguides/xVadoraPluginConnectingConesWidget.h"

#include "VexelCAD/views/xViewWidget.h"

bool xVadoraPluginConnectingConesWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys,
                                                     xViewWidget* view) {
    // Asked on each move until placing has begun, so a click without a move only chooses.
    if (m_held >= 0 && !IsPlacing() && Taken) Taken(m_held, m_grip);
    return PlacingTool::OnMouseMove(x, y, lastX, lastY, keys, view);
}

bool xVadoraPluginConnectingConesWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    m_held = -1;
    if (IsPlacing() || m_cones.empty() || !view->IsViewMode3D())
        return PlacingTool::OnMouseLeftBeginDrag(x, y, keys, view);
    const auto own = std::ranges::find(m_cones, view->Pick(x, y, m_cones, m_grip));
    if (own == m_cones.end()) return PlacingTool::OnMouseLeftBeginDrag(x, y, keys, view);
    m_held = static_cast<int>(own - m_cones.begin());
    if (Chosen) Chosen(m_held);
    return true;
}

bool xVadoraPluginConnectingConesWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (std::exchange(m_held, -1) < 0) return PlacingTool::OnMouseLeftEndDrag(x, y, keys, view);
    // The base class puts a cone down on a press, so the release is passed to it as one.
    if (IsPlacing() && !PlacingTool::OnMouseLeftBeginDrag(x, y, keys, view)) EndPlacing();  // beside the guide
    return true;
}
