/*
 * Gives tools a default answer to each event, so that a derived tool overrides just the ones it
 * needs. The defaults return false and let the event go on, yet the drag handlers also record
 * which button is held. The three flags are independent, so several drags can be under way at
 * once.
 */
#include "VexelView/views/xActiveTool.h"

bool xActiveTool::OnMouseMove(int, int, int, int, TToolModifierKeys, xViewWidgetBase*) {
    return false;
}

// An override that wants m_leftDrag kept up to date has to call this or set the flag itself, and
// likewise at the end of the drag.
bool xActiveTool::OnMouseLeftBeginDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    m_leftDrag = true;
    return false;
}
bool xActiveTool::OnMouseLeftEndDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    m_leftDrag = false;
    return false;
}
bool xActiveTool::OnMouseRightBeginDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    m_rightDrag = true;
    return false;
}
bool xActiveTool::OnMouseRightEndDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    m_rightDrag = false;
    return false;
}
bool xActiveTool::OnMouseMiddleBeginDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    m_middleDrag = true;
    return false;
}
bool xActiveTool::OnMouseMiddleEndDrag(int, int, TToolModifierKeys, xViewWidgetBase*) {
    m_middleDrag = false;
    return false;
}

bool xActiveTool::OnMouseWheel(double, TToolModifierKeys, xViewWidgetBase*) {
    return false;
}
bool xActiveTool::OnKeyPress(const QString&, TToolModifierKeys, xViewWidgetBase*) {
    return false;
}
bool xActiveTool::OnKeyRelease(const QString&, TToolModifierKeys, xViewWidgetBase*) {
    return false;
}
bool xActiveTool::OnTDxMotionEvent(xViewWidgetBase*) {
    return false;
}
// Leaves the result untouched, so the best answer of the tools asked before stands.
bool xActiveTool::OnPick(int, int, TToolModifierKeys, xViewWidgetBase*, xToolPickResult&) {
    return false;
}

void xActiveTool::OnViewWidgetEvent(xViewWidgetBase*, TViewEvent) {}
void xActiveTool::UpdateIcons(xViewWidgetBase*) {}
void xActiveTool::DeleteFromItem(TObject3D*) {}
