/*
 * Turns the Qt events of one view into work for tools, slice lines or the camera. Process hands
 * each event on: Press settles who owns the drag, Move carries it out, and Release ends it and
 * decides whether it was a click. m_motion says what the view itself is doing, while m_toolDrags
 * and m_held mark a drag that belongs to a tool or a companion. The static members, such as Guest
 * and the cursor mode, are shared by all views. Places are handed on in the pixels that Pixels
 * makes.
 */
#include "VexelCAD/views/ViewInput.h"

#include <QAbstractButton>
#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>
#include <QPixmap>
#include <QWheelEvent>
#include <algorithm>
#include <cmath>

#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/views/PanoramaTool.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/CursorPictures.h"

using ml::vec3d;

namespace {

/// How far a drag across the whole view turns the camera, in degrees.
constexpr double TurnAcross = 200;
// Zoom factor of one wheel step; a step back divides by it, so that one each way cancels out.
constexpr double WheelStep = 1.21;

// The weights 1, 3 and 5 give each combination its own sum: Shift with Control is 4, Shift with
// Alt 6, Control with Alt 8, all three 9. Without Alt the sum stays below 5, which is what Wheel
// relies on when it compares with Alt.
TModifierKeys KeysOf(Qt::KeyboardModifiers held) {
    return static_cast<TModifierKeys>((held & Qt::ShiftModifier ? 1 : 0) + (held & Qt::ControlModifier ? 3 : 0) +
                                      (held & Qt::AltModifier ? 5 : 0));
}

/// The tool that gets the input, or null.
xToolInput* ToolOf(const xViewWidget& view) {
    // A guest takes the place of the active tool, whatever kind of view this is.
    if (ViewInput::Guest) return ViewInput::Guest;
    const auto& input = xDocument::GetInputMode();
    xToolBase* const tool = input ? input->GetToolWidget(input->GetLastActiveLayer()) : nullptr;
    return PanoramaTool::Serves(view, tool) ? dynamic_cast<xToolInput*>(tool) : nullptr;
}

/// They move with the mouse, and turn with Control.
x2DViewWidget::Lines LinesFor(TModifierKeys keys) {
    return keys == TModifierKeys::None      ? x2DViewWidget::Lines::Move
           : keys == TModifierKeys::Control ? x2DViewWidget::Lines::Turn
                                            : x2DViewWidget::Lines::Nothing;
}

/// Which button turns the views in space.
bool LeftTurns() {
    // Read afresh at each call, so a changed setting counts from the next press on.
    return ReadIntegerSetting("MainSettings", "MouseMode3D", 1) == 1;
}

}  // namespace

std::function<void(xVisualObject&, QPoint, QWidget*)> ViewInput::ObjectMenu;
std::function<bool(QPoint, QPoint, xViewWidget&)> ViewInput::MeasureMenu;
std::function<bool(xVisualObject*, Qt::KeyboardModifiers)> ViewInput::MiddleClick;
std::function<void(xVisualObject*, QPoint, xViewWidget&, TModifierKeys)> ViewInput::LeftClick;
// Gets a starting point and a direction, and gives the place where that ray meets the volume, or
// nothing.
std::function<std::optional<vec3d>(const vec3d&, const vec3d&)> ViewInput::PickVolume;
std::function<void(int)> ViewInput::ScaleColors;
// They get mouse input after the tool, the last one first. The pointers aren't owned here.
std::vector<xToolInput*> ViewInput::Companions;
xToolInput* ViewInput::Guest = nullptr;
bool ViewInput::ChangesContrast = false;
// Static, so that the space bar pressed in one view also counts for a click in another.
bool ViewInput::m_cursorMode = false;

// Qt counts from the top in logical pixels, the views from the bottom in device pixels. With a
// height of 400 and a ratio of 2, the place (10, 0) becomes (20, 798).
QPoint ViewInput::Pixels(const QPointF& place) const {
    const double ratio = m_view.devicePixelRatioF();
    return {static_cast<int>(std::lround(place.x()) * ratio),
            static_cast<int>((m_view.height() - 1 - std::lround(place.y())) * ratio)};
}

bool ViewInput::Process(QEvent* event) {
    xToolInput* const tool = ToolOf(m_view);
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
            Press(*static_cast<QMouseEvent*>(event));
            return true;
        case QEvent::MouseButtonRelease:
            Release(*static_cast<QMouseEvent*>(event));
            return true;
        case QEvent::MouseMove:
            Move(*static_cast<QMouseEvent*>(event));
            return true;
        case QEvent::Wheel:
            return Wheel(*static_cast<QWheelEvent*>(event));
        case QEvent::ShortcutOverride:
            // Undo and the like have to wait until the tool's drag is over.
            if (m_toolDrags) event->accept();
            // Once the override is accepted, Qt delivers the key as an ordinary key press and
            // doesn't trigger the shortcut.
            return m_toolDrags;
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
            return Key(*static_cast<QKeyEvent*>(event), event->type() == QEvent::KeyPress);
        case QEvent::FocusOut:
            // Cursor mode lives on while the focus only moves to another view. Elsewhere the
            // release of the space bar wouldn't arrive here, and the mode would stay on.
            if (!dynamic_cast<xViewWidget*>(QApplication::focusWidget())) SetCursorMode(false);
            return false;
        case QEvent::Enter:
            // Else the space bar would press the button again that was clicked last.
            if (dynamic_cast<QAbstractButton*>(QApplication::focusWidget())) m_view.setFocus(Qt::MouseFocusReason);
            if (tool) tool->OnEnter(&m_view);
            return false;
        case QEvent::Leave:
            if (auto* const slice = dynamic_cast<x2DViewWidget*>(&m_view)) slice->LeaveHandles();
            if (tool) tool->OnLeave(&m_view);
            for (xToolInput* const companion : Companions) companion->OnLeave(&m_view);
            return false;
        default:
            return false;
    }
}

// Every change of motion goes through here, so that the begin and end notifications come in pairs.
// Going straight from one motion to another reports the end of the first before the beginning of
// the next; the same motion again does nothing.
void ViewInput::Start(Motion motion) {
    if (motion == m_motion) return;
    const auto& input = xDocument::GetInputMode();
    if (input && m_motion != Motion::None) input->NotifyInteractorEnd(&m_view);
    m_motion = motion;
    m_view.EndZoom();
    if (input && m_motion != Motion::None) input->NotifyInteractorBegin(&m_view);
}

// Decides what a drag that no tool has claimed does to the view. The buttons are compared as a
// whole set, so combinations other than left with right give no motion.
ViewInput::Motion ViewInput::ChooseMotion(Qt::MouseButtons held, TModifierKeys keys) const {
    const bool both = held.testFlag(Qt::LeftButton) && held.testFlag(Qt::RightButton);
    // Alt is tested before the other modifiers are turned away, because with the left button alone
    // it pans.
    if (keys == TModifierKeys::Alt) return held == Qt::LeftButton ? Motion::Pan : Motion::None;
    if (keys != TModifierKeys::None) return Motion::None;
    if (both || held == Qt::MiddleButton) return Motion::Pan;
    if (held != Qt::LeftButton && held != Qt::RightButton) return Motion::None;
    if (!m_view.IsViewMode3D()) return held == Qt::LeftButton ? Motion::Origin : Motion::Zoom;
    const Motion turn = m_view.IsCameraRotationDisabled() ? Motion::Pan : Motion::Rotate;
    if (!LeftTurns())  // the left one is for picking alone
        return held == Qt::RightButton ? turn : Motion::None;
    return held == Qt::LeftButton ? turn : Motion::Zoom;
}

void ViewInput::Press(const QMouseEvent& event) {
    m_view.setFocus();
    m_view.FinishGlide();
    const QPoint at = m_last = m_pressed = Pixels(event.localPos());
    const TModifierKeys keys = KeysOf(event.modifiers());
    auto* const slice = dynamic_cast<x2DViewWidget*>(&m_view);
    // Cursor mode goes ahead of handles and tools. m_leads remembers for Move and Release that
    // this drag leads the slices.
    if ((m_leads = IsCursorMode(event.buttons(), keys))) {
        Start(Motion::Origin);
        return LeadSlices(at);
    }
    if (slice && !Guest && event.buttons() == Qt::LeftButton && keys == TModifierKeys::None) {
        // Before the tool is asked, only handles are tried, not the lines. Those would otherwise
        // take presses the tool has a use for, and get their turn further down.
        if (slice->HoverHandle(at.x(), at.y(), x2DViewWidget::Lines::Nothing)) return Start(Motion::Handle);
        if (ChangesContrast) return Start(Motion::Contrast);
    }
    xToolInput* const tool = ToolOf(m_view);
    const bool used =
        tool && (event.button() == Qt::LeftButton    ? tool->OnMouseLeftBeginDrag(at.x(), at.y(), keys, &m_view)
                 : event.button() == Qt::RightButton ? tool->OnMouseRightBeginDrag(at.x(), at.y(), keys, &m_view)
                                                     : false);
    // Companions are asked only if the tool has left the press alone and no tool drag is running.
    // The first to accept becomes m_held and gets the rest of the drag.
    if (!used && !m_toolDrags && !Guest && event.button() == Qt::LeftButton)
        for (std::size_t i = Companions.size(); i-- > 0 && !m_held;)
            if (Companions[i]->OnMouseLeftBeginDrag(at.x(), at.y(), keys, &m_view)) m_held = Companions[i];
    if (event.button() == Qt::MiddleButton && MiddleClick && m_view.IsViewMode3D() && xDocument::GetInstance() &&
        MiddleClick(ObjectAt(at), event.modifiers())) {
        m_toolDrags = true;  // its release mustn't centre the view
        return;
    }
    // The flag stays set when a second button goes down during a tool's drag, so the camera can't
    // start moving underneath it. Release clears it once no button is held.
    m_toolDrags = m_toolDrags || used || m_held;
    if (slice && !m_toolDrags && event.buttons() == Qt::LeftButton &&
        slice->HoverHandle(at.x(), at.y(), LinesFor(keys)))
        return Start(Motion::Handle);
    Start(m_toolDrags ? Motion::None : ChooseMotion(event.buttons(), keys));
    if (m_motion == Motion::Origin) MoveOrigin(at);
    if (m_motion == Motion::Zoom) m_view.StartZoom(at.x(), at.y());
}

void ViewInput::Release(const QMouseEvent& event) {
    const QPoint at = Pixels(event.localPos());
    const TModifierKeys keys = KeysOf(event.modifiers());
    // Up to 4 logical pixels of movement, across and up together, still make a click; at a ratio
    // of 2 that is 8 device pixels.
    const bool clicked = (at - m_pressed).manhattanLength() <= 4 * m_view.devicePixelRatioF();
    const Motion motion = m_motion;
    // The motion ends before any tool or menu is called, so they find the view at rest; the local
    // copy still tells what it was.
    Start(Motion::None);
    if (motion == Motion::Contrast || std::exchange(m_leads, false)) return;
    if (motion == Motion::Handle) {
        // Beside the lines a click brings them to the mouse, too.
        if (clicked && dynamic_cast<x2DViewWidget&>(m_view).IsOverLine()) MoveOrigin(at);
        return;
    }
    // A press that was claimed counts as used, even if the tool returns false at its release.
    bool used = m_toolDrags;
    if (xToolInput* const held = std::exchange(m_held, nullptr)) {
        // The companion may have been taken off the list during the drag. Only the pointer is
        // compared, and it isn't followed unless it is still listed.
        if (std::ranges::count(Companions, held)) held->OnMouseLeftEndDrag(at.x(), at.y(), keys, &m_view);
    } else if (xToolInput* const tool = ToolOf(m_view)) {
        // The tool hears of the release even if it didn't claim the press. That lets it leave the
        // drag to the camera and still answer to a click.
        if (event.button() == Qt::LeftButton) used |= tool->OnMouseLeftEndDrag(at.x(), at.y(), keys, &m_view);
        if (event.button() == Qt::RightButton) used |= tool->OnMouseRightEndDrag(at.x(), at.y(), keys, &m_view);
    }
    if (event.button() == Qt::RightButton && clicked && !used && keys == TModifierKeys::None)
        OpenMenu(at, event.globalPos());
    if (event.button() == Qt::LeftButton && clicked && !used && LeftClick && m_view.IsViewMode3D() &&
        (keys == TModifierKeys::None || keys == TModifierKeys::Control))
        LeftClick(ObjectAt(at), at, m_view, keys);
    const xDocument* const document = xDocument::GetInstance();
    const bool arranges = document && document->GetMode() == TMode::CAD_IP_TEETH_SETUP;  // teeth, by clicks
    // LeftTurns is required because otherwise the left button is for picking alone, and a click
    // mustn't move the slices as well.
    if (event.button() == Qt::LeftButton && clicked && !used && keys == TModifierKeys::None && !arranges &&
        m_view.GetViewMode() == TViewMode::View3D && LeftTurns())
        LeadSlices(at);
    if (event.button() == Qt::MiddleButton && clicked && !used && keys == TModifierKeys::None) Centre(at);
    if (event.button() == Qt::MiddleButton && clicked && !used && keys == TModifierKeys::Shift) MoveGrid(at);
    // While a button is still down the drag goes on with what is left: after panning with both,
    // letting go of the right one lets the left one turn the camera, if it is set to do so.
    if (event.buttons() == Qt::NoButton)
        m_toolDrags = false;
    else if (!m_toolDrags)
        Start(ChooseMotion(event.buttons(), keys));
}

// Gives null in slices, without a document, and where the actor hit belongs to none of its
// objects.
xVisualObject* ViewInput::ObjectAt(QPoint at) const {
    ml::vec3d point;
    vtkActor* const actor = m_view.IsViewMode3D() ? m_view.Pick(at.x(), at.y(), {}, point) : nullptr;
    if (!actor || !xDocument::GetInstance()) return nullptr;
    const auto& objects = xDocument::GetInstance()->GetVisualObjects();
    const auto picked = std::find_if(objects.begin(), objects.end(), [&](const auto& o) { return o->Picked(actor); });
    return picked == objects.end() ? nullptr : picked->get();
}

void ViewInput::OpenMenu(QPoint at, QPoint place) const {
    // A menu for the measurement under the mouse comes before that of the object behind it.
    if (MeasureMenu && MeasureMenu(at, place, m_view)) return;
    if (xVisualObject* const object = ObjectMenu ? ObjectAt(at) : nullptr) ObjectMenu(*object, place, &m_view);
}

void ViewInput::Move(const QMouseEvent& event) {
    const QPoint at = Pixels(event.localPos()), before = std::exchange(m_last, at);
    auto* const slice = dynamic_cast<x2DViewWidget*>(&m_view);
    if (m_motion == Motion::Contrast) return ShiftWindowLW(before - at);
    if (m_motion == Motion::Handle) {
        // Handle is only started when the view is a slice, so the pointer isn't null here.
        slice->DragHandle(before, at);
        if (const auto& input = xDocument::GetInputMode()) input->NotifyOriginChange(nullptr);
        return;
    }
    if (slice && event.buttons() == Qt::NoButton) Hover(*slice, at, KeysOf(event.modifiers()));
    if (m_motion == Motion::None) {
        const auto move = [&](xToolInput* input) {
            return input &&
                   input->OnMouseMove(at.x(), at.y(), before.x(), before.y(), KeysOf(event.modifiers()), &m_view);
        };
        // While a companion holds the drag, the tool gets no moves.
        m_overTool = !m_held && move(ToolOf(m_view));
        // The moves go on from the last companion to the first. As soon as the tool or a companion
        // has taken one, those after it are told that the mouse has left, so only one of them
        // shows itself as hovered.
        for (std::size_t i = Companions.size(); i-- > 0 && !Guest;) {
            if (m_held && m_held != Companions[i]) continue;
            m_overTool ? Companions[i]->OnLeave(&m_view) : void(m_overTool = move(Companions[i]));
        }
        return;
    }
    if (m_motion == Motion::Origin) return m_leads ? LeadSlices(at) : MoveOrigin(at);
    MoveCamera(at, before);
    if (const auto& input = xDocument::GetInputMode()) input->NotifyInteractorModified(&m_view);
}

void ViewInput::Hover(x2DViewWidget& slice, QPoint at, TModifierKeys keys) {
    if (Guest) return slice.LeaveHandles();
    // A tool may have a use for the whole slice.
    const bool free = !ToolOf(m_view) && !ChangesContrast;
    // With a tool or contrast mode active only handles react, and the lines are left out of it.
    const bool over = slice.HoverHandle(at.x(), at.y(), free ? LinesFor(keys) : x2DViewWidget::Lines::Nothing);
    const bool contrast = !over && ChangesContrast;
    // The cursor is set only when contrast mode begins to show, not at each move. Over a handle it
    // isn't reset either, so the cursor there is left alone.
    if (contrast && !m_showsContrast)
        slice.setCursor(
            QCursor(QPixmap::fromImage(WindowLevelPicture(static_cast<int>(32 * slice.devicePixelRatioF())))));
    else if (!over && !contrast && m_showsContrast)
        slice.unsetCursor();
    m_showsContrast = contrast;
}

void ViewInput::MoveCamera(QPoint now, QPoint before) {
    const QSize size = m_view.FrameSize();
    const QPoint way = now - before;
    if (m_motion == Motion::Zoom) {
        // Upward movement is positive, and the zoom is exponential: a drag up by half the height
        // gives 2 to the power of 2, so 4 times, and the same way back undoes it. It zooms about
        // the place of the press.
        m_view.ZoomAt(m_pressed.x(), m_pressed.y(), std::pow(2, 4. * way.y() / size.height()));
        return;
    }
    m_view.MoveCamera([&](xCameraInterface& camera) {
        if (m_motion == Motion::Rotate) {
            // The signs make the scene follow the mouse: half the width to the right is an azimuth
            // of -100 degrees.
            camera.Azimuth(-TurnAcross * way.x() / size.width());
            camera.Elevation(-TurnAcross * way.y() / size.height());
            // Elevation leaves the camera's up vector as it is. Without this it could come to lie
            // along the view direction after several moves.
            camera.OrthogonalizeViewUp();
            return;
        }
        // The shift runs from the new place to the old one, so what was under the mouse stays
        // there. Focal point and position move alike, which keeps direction and distance.
        const vec3d shift = m_view.DisplayToWorld(before.x(), before.y()) - m_view.DisplayToWorld(now.x(), now.y());
        const vec3d focus = vec3d(camera.GetFocalPoint()) + shift, position = vec3d(camera.GetPosition()) + shift;
        camera.SetFocalPoint(focus.x, focus.y, focus.z);
        camera.SetPosition(position.x, position.y, position.z);
    });
    m_view.Refresh();
}

bool ViewInput::Wheel(const QWheelEvent& event) {
    // Some devices report only pixels, so these stand in when there is no vertical angle.
    const int delta = event.angleDelta().y() ? event.angleDelta().y() : event.pixelDelta().y();
    if (delta == 0) return false;
    const TModifierKeys keys = KeysOf(event.modifiers());
    // Only the direction counts: a delta of 120 and one of 15 are both one step.
    const int step = delta > 0 ? 1 : -1;
    xToolInput* const tool = ToolOf(m_view);
    if (tool && tool->OnMouseWheel(step, keys, &m_view)) return true;
    // With a button held or with Alt the event is swallowed, so that neither the zoom nor the
    // slice changes during a drag.
    if (event.buttons() != Qt::NoButton || keys >= TModifierKeys::Alt) return true;
    const QPoint at = Pixels(event.position());
    // Alt is ruled out above, so this means Shift, Control or both; without a ScaleColors callback
    // the wheel does nothing then.
    if (m_view.GetViewMode() == TViewMode::View3D && keys != TModifierKeys::None)
        ScaleColors ? ScaleColors(step) : void();
    else if (m_view.IsViewMode3D())
        m_view.ZoomAt(at.x(), at.y(), step > 0 ? WheelStep : 1 / WheelStep);
    else
        PushOrigin(step);
    return true;
}

bool ViewInput::Key(const QKeyEvent& event, bool pressed) {
    xToolInput* const tool = ToolOf(m_view);
    const TModifierKeys keys = KeysOf(event.modifiers());
    if (tool && (pressed ? tool->OnKeyPress(event.key(), event.isAutoRepeat(), keys, &m_view)
                         : tool->OnKeyRelease(event.key(), event.isAutoRepeat(), keys, &m_view)))
        return true;
    if (event.key() == Qt::Key_Space) {
        // A held key repeats, and the repeats are ignored. A release passes false and ends the
        // mode; so does a press during a tool's drag or with a modifier.
        if (!event.isAutoRepeat()) SetCursorMode(pressed && !m_toolDrags && keys == TModifierKeys::None);
        return true;
    }
    // The arrow keys step through slices only; in space they are left to others.
    if (!pressed || m_view.IsViewMode3D() || (event.key() != Qt::Key_Up && event.key() != Qt::Key_Down)) return false;
    PushOrigin(event.key() == Qt::Key_Up ? 1 : -1);
    return true;
}

// Does nothing in a view that isn't a slice or has no dataset, so callers needn't check. The
// notification tells the other views of the new origin.
void ViewInput::MoveOrigin(QPoint at) const {
    auto* const slice = dynamic_cast<x2DViewWidget*>(&m_view);
    if (!slice || !slice->GetDataset()) return;
    slice->MoveOrigin(at.x(), at.y());
    if (const auto& input = xDocument::GetInputMode()) input->NotifyOriginChange(nullptr);
}

// Gives the nearer of the surface and the volume under the mouse, or nothing if neither is hit.
// The volume is only asked in View3D and if PickVolume is set.
std::optional<vec3d> ViewInput::PlaceAt(QPoint at, const xViewWidget& view) {
    vec3d point;
    const auto surface = view.Pick(at.x(), at.y(), {}, point) ? std::optional(point) : std::nullopt;
    if (!PickVolume || view.GetViewMode() != TViewMode::View3D) return surface;
    const vec3d look(view.GetCamera()->GetDirectionOfProjection());
    // The ray starts two camera distances back from the place under the mouse, so that parts of
    // the volume in front of it are met as well.
    const vec3d start = view.DisplayToWorld(at.x(), at.y()) - look * (2 * view.GetCamera()->GetDistance());
    const auto volume = PickVolume(start, look);
    // A negative product means the volume lies before the surface. Looking along -z, with the
    // volume at z = 5 and the surface at z = 3, it is 2 * -1 = -2, so the volume wins.
    return volume && (!surface || dot(*volume - *surface, look) < 0) ? volume : surface;
}

void ViewInput::LeadSlices(QPoint at) const {
    if (!m_view.IsViewMode3D()) return MoveOrigin(at);
    if (const auto place = PlaceAt(at, m_view)) LeadSlicesTo(*place);
}

/// In space only where that button also turns the view; else it is for picking alone.
bool ViewInput::IsCursorMode(Qt::MouseButtons held, TModifierKeys keys) const {
    return m_cursorMode && held == Qt::LeftButton && keys == TModifierKeys::None && m_view.ShowsWorld() &&
           (!m_view.IsViewMode3D() || (m_view.GetViewMode() == TViewMode::View3D && LeftTurns()));
}

void ViewInput::SetCursorMode(bool on) {
    if (on == m_cursorMode) return;
    m_cursorMode = on;
    // A drag of a handle or of the contrast goes on undisturbed when the space bar changes the
    // mode.
    if (m_motion == Motion::Handle || m_motion == Motion::Contrast) return;
    // If the bar is let go while the slices are being led, the button still held takes up its
    // usual motion. In the other cases the current motion ends.
    Start(m_leads && !on ? ChooseMotion(QApplication::mouseButtons(), TModifierKeys::None) : Motion::None);
}

void ViewInput::LeadSlicesTo(const vec3d& place) {
    const auto& views = xDocument::GetViewLayout();
    // The origin is set through the dataset of the axial view, so without that view or its data
    // nothing moves.
    const auto* const slice = views ? dynamic_cast<const x2DViewWidget*>(views->GetView(TViewMode::Axial)) : nullptr;
    if (!slice || !slice->GetDataset()) return;
    slice->GetDataset()->SetOrigin(place);
    if (const auto& input = xDocument::GetInputMode()) input->NotifyOriginChange(nullptr);
}

/// In space that is what lies under the mouse, and the view then turns about it.
void ViewInput::Centre(QPoint at) const {
    vec3d point;
    if (!m_view.IsViewMode3D()) {
        MoveOrigin(at);
        point = m_view.DisplayToWorld(at.x(), at.y());
    } else if (const auto place = PlaceAt(at, m_view)) {
        point = *place;
    } else {
        return;
    }
    m_view.MoveCamera([&](xCameraInterface& camera) {
        // The camera keeps its offset from the focal point, so direction and distance stay the
        // same and only the centre changes.
        const vec3d position = point + vec3d(camera.GetPosition()) - vec3d(camera.GetFocalPoint());
        camera.SetFocalPoint(point.x, point.y, point.z);
        camera.SetPosition(position.x, position.y, position.z);
    });
    m_view.Refresh();
    if (m_view.IsViewMode3D() && !LeftTurns()) m_view.ShowFocal(point);
}

/// A grid that doesn't go with the view lies there from now on.
void ViewInput::MoveGrid(QPoint at) const {
    // Slices give no place here, so the grid can only be put down in space.
    const auto place = m_view.IsViewMode3D() ? PlaceAt(at, m_view) : std::nullopt;
    if (!place) return;
    GridLines::Settings grid = GridLines::GetSettings();
    grid.Origin = {float(place->x), float(place->y), float(place->z)};
    GridLines::SetSettings(grid);
}

// All slices of the layout change together, by 3 for each pixel. Move passes the old place minus
// the new one, so a drag of 10 to the right arrives as -30.
void ViewInput::ShiftWindowLW(QPoint way) const {
    constexpr double step = 3;
    for (xView* const view : xDocument::GetViewLayout()->GetViews())
        if (auto* const slice = dynamic_cast<x2DViewWidget*>(view))
            slice->ShiftWindowLW(step * way.x(), step * way.y());
}

// The view mode tells the dataset which way to go, and the sign of `slices` gives the direction.
// The wheel and the arrow keys both end up here in slices.
void ViewInput::PushOrigin(int slices) const {
    auto* const slice = dynamic_cast<x2DViewWidget*>(&m_view);
    if (!slice || !slice->GetDataset()) return;
    slice->GetDataset()->PushOrigin(m_view.GetViewMode(), slices);
    if (const auto& input = xDocument::GetInputMode()) input->NotifyOriginChange(nullptr);
}
