/*
 * Keeps the state of a mouse gesture between VTK events: which buttons are down, where the press
 * was, whether a tool took it and which camera motion runs. A press normally goes to the tool
 * chain through Press, and if no tool takes it StartMotion may begin a motion. OnMouseMove serves
 * a running motion before it asks the tools, and Release ends the motion and tells the tools.
 * Clicks are recognised only on release, by comparing with the stored press. The event handlers do
 * nothing until SetView has supplied a view, because the helpers use m_view unchecked.
 */
#include "VexelView/views/xCInteractorStyle.h"

#include <vtkCamera.h>
#include <vtkObjectFactory.h>
#include <vtkRenderWindowInteractor.h>
#include <vtkRenderer.h>

#include <QCoreApplication>

#include "VexelCAD/views/picture/GridLines.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TContrastControl.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/views/xVolumeVTK.h"
#include "foundation/settings/xIni.h"

vtkStandardNewMacro(xCInteractorStyle);

ViewHost& xCInteractorStyle::Host() const {
    return m_view->Host();
}

// The handlers compare with the sum: 0 is no key, 1 Shift alone, 2 Ctrl alone, and Ctrl with Alt
// gives 2 + 3 = 5, which makes the left button rotate.
TToolModifierKeys xCInteractorStyle::ModifierKeys() const {
    return (Interactor->GetShiftKey() ? 1 : 0) + (Interactor->GetControlKey() ? 2 : 0) +
           (Interactor->GetAltKey() ? 3 : 0);
}

// Null without a control collection or when it has no contrast object, so callers must check. The
// cast is unchecked and relies on that id belonging to a TContrastControl.
TContrastControl* xCInteractorStyle::WindowLevel() const {
    TControl3DCollection* const controls = Host().Controls();
    return controls ? static_cast<TContrastControl*>(controls->GetObject3D(_CONTRAST_CONTROL_OBJECT)) : nullptr;
}

TCoordinateSystem* xCInteractorStyle::Cross() const {
    TControl3DCollection* const controls = Host().Controls();
    return controls ? controls->GetActiveWheelControl(m_view) : nullptr;
}

// Each axis is compared on its own, in the interactor's pixels. With a tolerance of 4, a press at
// (100, 100) and a release at (104, 97) is a click; a release at (105, 100) is not.
bool xCInteractorStyle::IsClick(int tolerance) const {
    const int* const at = Interactor->GetEventPosition();
    return std::abs(at[0] - m_press[0]) <= tolerance && std::abs(at[1] - m_press[1]) <= tolerance;
}

// One routine serves all three buttons; the handler says which method of the tools to call. The
// press position is stored even if a tool takes the press, since the release needs it for IsClick.
bool xCInteractorStyle::Press(DragHandler handler) {
    const int* const at = Interactor->GetEventPosition();
    m_press[0] = at[0], m_press[1] = at[1];
    EndMotion();
    const xActiveToolManager& tools = Host().Tools;
    m_taken = false;
    for (xActiveTool* const tool : tools.Chain()) {
        // The first tool that accepts ends the loop, so tools later in the chain don't hear of
        // this press.
        if (tool && (tool->*handler)(at[0], at[1], ModifierKeys(), m_view)) return m_taken = true;
    }
    return false;
}

bool xCInteractorStyle::Release(DragHandler handler) {
    const int* const at = Interactor->GetEventPosition();
    EndMotion();
    // The flag is read and cleared together, so a drag that a tool held counts as used even if no
    // tool claims the release, and the next press starts afresh.
    bool used = std::exchange(m_taken, false);
    // Every tool hears that the button is up, whoever uses it.
    for (xActiveTool* const tool : Host().Tools.Chain()) {
        if (tool) used |= (tool->*handler)(at[0], at[1], ModifierKeys(), m_view);
    }
    return used;
}

// Pan and zoom go to the presenter window when there is one. Rotation stays with this view even
// then, and so does everything in a view without a window.
void xCInteractorStyle::StartMotion(Motion motion) {
    const int* const at = Interactor->GetEventPosition();
    TPresenterWindow* const window = m_view->PresenterWindow();
    if (motion == Motion::Zoom && window) {
        window->StartZoomWidget(at[0], at[1]);
    } else if (motion == Motion::Pan && window) {
        window->StartPanWidget(at[0], at[1]);
    } else {
        if (motion == Motion::Zoom) m_view->StartZoom(at[0], at[1]);
        m_motion = motion;
    }
}

void xCInteractorStyle::EndMotion() {
    // Undoes the interactive rendering that OnMouseMove switches on while something is dragged.
    m_view->SetRenderInteracive(false);
    if (TPresenterWindow* const window = m_view->PresenterWindow()) {
        window->EndInteraction();
    } else {
        m_motion = Motion::None;
        m_view->EndZoom();
    }
}

void xCInteractorStyle::OnZoomPanMove(int dx, int dy) {
    switch (m_motion) {
        case Motion::Rotate:
            // Rotate() of the VTK base class works on the current renderer, which this call sets,
            // and reads the mouse positions from the interactor itself. That is why dx and dy
            // aren't used here.
            FindPokedRenderer(Interactor->GetEventPosition()[0], Interactor->GetEventPosition()[1]);
            Rotate();
            break;
        case Motion::Pan:
            m_view->PanWidget(dx, dy);
            break;
        case Motion::Zoom:
            m_view->ZoomWidget(dx, dy);
            break;
        case Motion::None:
            break;
    }
}

// The crosshair stays where it is if the pick finds no position. Left drags in slice views call
// this for every move, so the crosshair follows the mouse.
void xCInteractorStyle::MPROriginUnderCursor(int x, int y) {
    TCoordinateSystem* const cross = Cross();
    if (!cross || Host().GetLayoutType() == _WIZARD_STL_LIBRARY) return;
    VolumePoint point;
    vtkProp* prop = nullptr;
    if (!m_view->GetPickPosition(x, y, point, prop, 1)) return;
    cross->SetCenter(point, m_view);
    cross->ResetViewUpRotation(0);
    Host().Draw();
}

void xCInteractorStyle::OnLeftButtonDown() {
    if (!m_view) return;
    m_left = true;
    const TToolModifierKeys keys = ModifierKeys();
    const int* const at = Interactor->GetEventPosition();
    const bool is3D = Is3DLike(m_view->GetImageType());
    const TContrastControl* const contrast = WindowLevel();
    // These keys pan before the tools are asked, so no tool can take this press.
    if (keys == 3) {
        EndMotion();
        StartMotion(Motion::Pan);
    } else if (contrast && contrast->IsEnabled()) {
        // While the contrast control is enabled, the tools aren't offered the press. OnMouseMove
        // shifts the window from the drag, and only the press position is needed here.
        m_press[0] = at[0], m_press[1] = at[1];
    } else if (Press(&xActiveTool::OnMouseLeftBeginDrag) || keys == 2) {
        return;
    } else if (keys == 5) {
        StartMotion(Motion::Rotate);
    } else if (keys == 0 && m_right && !m_middle) {
        // The second button of a left and right chord changes the gesture to a pan. Press has
        // already ended the zoom or rotation that the first button began.
        StartMotion(Motion::Pan);
    } else if (keys == 0 && !m_right && !m_middle) {
        if (!is3D) {
            MPROriginUnderCursor(at[0], at[1]);
        } else if (ReadIntegerSetting("MainSettings", "MouseMode3D", 1) == 1) {
            StartMotion(Motion::Rotate);
        }
    }
}

void xCInteractorStyle::OnLeftButtonUp() {
    if (!m_view) return;
    m_left = false;
    // Read before Release, because Release calls EndMotion, which can reset the motion.
    const bool turned = m_motion != Motion::None;
    const bool used = Release(&xActiveTool::OnMouseLeftEndDrag);
    const TToolModifierKeys keys = ModifierKeys();
    if (!used && IsClick(4) && MatchPoint()) return;
    if (!used && keys == 0 && IsClick(4) && m_view->GetImageType() == TImageType::View3D) {
        Host().ClearSelection();
        // The press position is used, not the release position, which may be up to 4 pixels away.
        MPROriginUnderCursor(m_press[0], m_press[1]);
    } else if (turned) {
        m_view->Render(1);
    }
    if (keys != 0) return;
    // A button that is still down takes over again: after a chord, releasing the left button
    // leaves a zoom with the right one or a pan with the middle one.
    if (m_right && !m_middle) StartMotion(Motion::Zoom);
    if (m_middle && !m_right) StartMotion(Motion::Pan);
}

// True in matching mode even when no marker is added, as on a slice without the space bar, so that
// the click doesn't go on to move the crosshair.
bool xCInteractorStyle::MatchPoint() {
    if (!Host().IsPointMatchingMode()) return false;
    if (m_space || Is3DLike(m_view->GetImageType())) Host().AddMarker(m_press[0], m_press[1], m_view);
    return true;
}

void xCInteractorStyle::OnMiddleButtonDown() {
    if (!m_view) return;
    m_middle = true;
    if (Press(&xActiveTool::OnMouseMiddleBeginDrag)) return;
    if (ModifierKeys() == 0 && !m_left && !m_right) StartMotion(Motion::Pan);
}

void xCInteractorStyle::OnMiddleButtonUp() {
    if (!m_view) return;
    m_middle = false;
    if (Release(&xActiveTool::OnMouseMiddleEndDrag)) return;
    if (IsClick(4)) {
        VolumePoint point;
        vtkProp* prop = nullptr;
        if (!m_view->GetPickPosition(m_press[0], m_press[1], point, prop, 1)) return;
        // Shift with a middle click in the 3D view puts the origin of the grid at the picked
        // point; the camera doesn't move.
        if (ModifierKeys() == 1 && m_view->GetImageType() == TImageType::View3D) {
            GridLines::Settings grid = GridLines::GetSettings();
            grid.Origin = QVector3D(float(point.v[0]), float(point.v[1]), float(point.v[2]));
            GridLines::SetSettings(grid);
            return;
        }
        m_view->PanToPosition3D(&point);
    }
    m_view->Render(1);
}

void xCInteractorStyle::OnRightButtonDown() {
    if (!m_view) return;
    m_right = true;
    if (Press(&xActiveTool::OnMouseRightBeginDrag) || ModifierKeys() != 0) return;
    if (m_left && !m_middle) {
        StartMotion(Motion::Pan);
    } else if (!m_left && !m_middle) {
        const bool turns =
            Is3DLike(m_view->GetImageType()) && ReadIntegerSetting("MainSettings", "MouseMode3D", 1) != 1;
        // In 3D views MouseMode3D decides which button rotates: with 1 the left one does and the
        // right one zooms, otherwise the right one rotates.
        StartMotion(turns ? Motion::Rotate : Motion::Zoom);
    }
}

void xCInteractorStyle::OnRightButtonUp() {
    if (!m_view) return;
    m_right = false;
    const bool used = Release(&xActiveTool::OnMouseRightEndDrag);
    if (!used && IsClick(1)) {
        const double ratio = m_view->devicePixelRatioF();
        // From device pixels counted from the bottom to Qt's logical pixels counted from the top.
        // With a ratio of 2 and a height of 600, a press at (300, 200) becomes (150, 500).
        const QPoint at(int(m_press[0] / ratio), int(m_view->height() - m_press[1] / ratio));
        VolumePoint point;
        TObject3D* const object = m_view->Pick(m_press[0], m_press[1], point, 0);
        // The context menu is the fallback, for when nothing was hit or the object has no popup to
        // show.
        if (!object || !Host().ShowObjectPopup(object, m_view->mapToGlobal(at))) {
            Host().ShowContextMenu(m_view->PresenterWindow(), m_view->mapToGlobal(at));
        }
        return;
    }
    m_view->Render(1);
}

void xCInteractorStyle::OnMouseMove() {
    if (!m_view) return;
    const int x = Interactor->GetEventPosition()[0], y = Interactor->GetEventPosition()[1];
    const int lastX = Interactor->GetLastEventPosition()[0], lastY = Interactor->GetLastEventPosition()[1];
    const TToolModifierKeys keys = ModifierKeys();
    if (m_motion != Motion::None) {
        m_view->SetRenderInteracive(true);
        TPresenterWindow* const window = m_view->PresenterWindow();
        // Rotation is kept from the window because StartMotion began it in this view alone.
        if (window && m_motion != Motion::Rotate) {
            window->OnMouseInteraction(x - lastX, y - lastY);
        } else {
            OnZoomPanMove(x - lastX, y - lastY);
        }
        return;
    }
    for (xActiveTool* const tool : Host().Tools.Chain()) {
        if (tool && tool->OnMouseMove(x, y, lastX, lastY, keys, m_view)) return;
    }
    TContrastControl* const contrast = WindowLevel();
    if (keys == 2 || (contrast && contrast->IsEnabled())) {
        m_view->SetCursorPicture("ik_windowLevel");
        // Without the left button, Ctrl or an enabled contrast control only changes the cursor.
        if (!m_left) return;
        m_view->SetRenderInteracive(true);
        if (contrast) {
            // Three steps per pixel, with the sign reversed: 10 pixels to the right pass -30.
            contrast->ShiftWindowLW((lastX - x) * 3, (lastY - y) * 3, m_view);
        } else {
            m_view->ShiftWindowLW((lastX - x) * 3, (lastY - y) * 3);
        }
        m_view->Render(0);
        return;
    }
    if (m_left && !m_taken && !Is3DLike(m_view->GetImageType())) MPROriginUnderCursor(x, y);
    if (!m_left && !m_right && !m_middle) ShowPointer();
}

/// They stand until the tool ends.
static bool HasInstructions(TActiveTool tool) {
    return tool != TActiveTool::None && tool != TActiveTool::Empty && tool != TActiveTool::ImplantPinSelection;
}

void xCInteractorStyle::ShowDensity(int x, int y) {
    const TRawData* const volume = Host().Volume();
    const auto value =
        volume && volume->HasImages() ? volume->GetRawIntensityValue(m_view->DisplayToWorld(x, y)) : std::nullopt;
    Host().ShowInfo(value ? QCoreApplication::translate("xCInteractorStyle", "CT value: %1 HU").arg(*value)
                          : QString());
}

void xCInteractorStyle::ShowPointer() {
    if (Host().IsPointMatchingMode()) {
        // The same condition as in MatchPoint, so the hand appears just where a click would add a
        // marker.
        const bool marks = m_space || Is3DLike(m_view->GetImageType());
        m_view->setCursor(marks ? Qt::PointingHandCursor : Qt::ArrowCursor);
        Host().ShowInfo(
            QCoreApplication::translate("xCInteractorStyle", "Press the SPACE BAR to add markers on MPR views."));
        return;
    }
    // A click on the head brings the slices there.
    const xVolumeVTK* const volume = m_view->GetViewVolume();
    const int* const at = Interactor->GetEventPosition();
    volume && volume->Pick(at[0], at[1]) ? m_view->setCursor(Qt::PointingHandCursor) : m_view->unsetCursor();
    // The text of a running tool must not be overwritten by every mouse move; the cursor above is
    // still updated.
    if (HasInstructions(Host().Tools.GetTool())) return;
    if (!Is3DLike(m_view->GetImageType())) return ShowDensity(at[0], at[1]);
    Host().ShowInfo(
        QCoreApplication::translate("xCInteractorStyle",
                                    "Right Button = Zoom, Middle Button = Pan, Left Click = Find point in 2D") +
        ", " + QCoreApplication::translate("xCInteractorStyle", "Middle Click = Set Center"));
}

// Without a view it reports the wheel as used, so that OnWheel stops before it touches m_view. The
// crosshair gets the wheel first, but only the tools decide the result.
bool xCInteractorStyle::OfferWheel(double notches) {
    if (!m_view) return true;
    if (TCoordinateSystem* const cross = Cross()) cross->MouseWheel(notches, m_view);
    bool used = false;
    for (xActiveTool* const tool : Host().Tools.Chain()) {
        if (tool) used |= tool->OnMouseWheel(notches, ModifierKeys(), m_view);
    }
    return used;
}

void xCInteractorStyle::OnWheel(double notches) {
    if (OfferWheel(notches) || ModifierKeys() != 0 || m_left || m_right || m_middle) return;
    if (!Is3DLike(m_view->GetImageType())) return;
    // One notch forward scales by 1.1 squared, 1.21, and one back by its inverse, about 0.83, so
    // the two cancel out.
    m_view->StepZoom(std::pow(1.1, 2 * notches));
}

void xCInteractorStyle::OnKeyPress() {
    if (!m_view) return;
    const char* const key = Interactor->GetKeySym();
    for (xActiveTool* const tool : Host().Tools.Chain()) {
        if (tool && tool->OnKeyPress(QString::fromLatin1(key), ModifierKeys(), m_view)) return;
    }
    if (qstrcmp(key, "space") != 0 || !Host().IsPointMatchingMode()) return;
    m_space = true;
    ShowPointer();
}

void xCInteractorStyle::OnKeyRelease() {
    if (!m_view) return;
    // Cleared before the tools are asked, so a tool that takes the key can't leave the bar marked
    // as held.
    if (std::exchange(m_space, false)) ShowPointer();
    const char* const key = Interactor->GetKeySym();
    for (xActiveTool* const tool : Host().Tools.Chain()) {
        if (tool && tool->OnKeyRelease(QString::fromLatin1(key), ModifierKeys(), m_view)) return;
    }
}
