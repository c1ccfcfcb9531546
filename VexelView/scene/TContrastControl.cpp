/*
 * Applies window and level changes to slice windows and 3-D views. Slice windows are reached
 * through the owner list, which LayoutChanged refills; 3-D windows are skipped there, and a 3-D
 * view changes only when it is the sender or the one being dragged in. A drag starts in
 * MousePressOn3D, which enters _MOVE_MODE, and ends in MouseUpOn3D, which also switches the
 * control off unless it is kept on top.
 */
#include "VexelView/scene/TContrastControl.h"

#include <QMouseEvent>

TContrastControl::TContrastControl(PlannerHost& host) : TControl3D(host) {
    SetType(_CONTRAST_CONTROL_OBJECT);
    SetEnabled(false);
    SetAlwaysOnTop(false);
}

void TContrastControl::LayoutChanged() {
    TControl3D::LayoutChanged();
    // Must follow the base call, which empties the owner list and adds the TMJ windows only for
    // the _TMJ_OBJECT subtype.
    if (GetLayoutType() == _TMJ_LAYOUT) AddTMJOwners();
    UpdateContrast();
}

void TContrastControl::SetContrastWL(double window, double level) {
    for (IxPresenterWindow* owner : Owners()) {
        if (owner->GetImageType() == TImageType::View3D) continue;
        owner->SetWindowWL({window, level});
        owner->UpdateWidgetFilterImage();
    }
}

void TContrastControl::ShiftWindowLW(double window, double level, IxPlannerView* sender) {
    if (sender && sender->As3D()) {
        sender->ShiftWindowLW(window, level);
        Host().OnVolumeContrastChanged();
        sender->Render(1);
        return;
    }
    const auto radiograph = [](const IxPlannerView* view) { return view && IsRadiograph(view->GetFilterMode()); };
    for (IxPresenterWindow* owner : Owners()) {
        if (owner->GetImageType() == TImageType::View3D) continue;
        // Radiographs and other images shift separately: only windows of the sender's group
        // follow. A null sender counts as no radiograph.
        if (radiograph(owner->GetMainWidgetVTK()) == radiograph(sender)) owner->ShiftWindowLW(window, level);
    }
}

bool TContrastControl::MousePressOn3D(const QMouseEvent& event) {
    if (event.buttons() != Qt::LeftButton) return false;
    if (event.modifiers() & Qt::ControlModifier) SetEnabled(true);
    if (!IsEnabled()) return false;
    m_press = event.pos();
    SetMode(_MOVE_MODE);
    return true;
}

bool TContrastControl::MouseMoveOn3D(const QMouseEvent& event, IxPlannerView3D& view) {
    const bool dragging = GetMode() == _MOVE_MODE;
    if (!dragging && !IsEnabled()) return false;
    view.SetCursorPicture("ik_windowLevel");
    if (dragging) {
        const QPoint moved = event.pos() - m_press;
        // Moves pass on steps, not totals: a press at x 100 followed by moves to 110 and 115
        // shifts by 10, then 5.
        m_press = event.pos();
        view.ShiftWindowLW(moved.x(), moved.y());
        view.Render(1);
    } else {
        Host().ShowInfo(
            tr("Change Window Width/Level by dragging the Left mouse button in Horizontal/Vertical direction."));
    }
    return true;
}

bool TContrastControl::MouseUpOn3D(IxPlannerView3D& view) {
    if (GetMode() != _MOVE_MODE) return false;
    SetMode(_IDLE_MODE);
    view.Render(1);
    if (!IsAlwaysOnTop()) SetEnabled(false);
    return IsAlwaysOnTop();
}
