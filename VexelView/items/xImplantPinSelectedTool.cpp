/*
 * Puts handles on the selected implant or pin and turns mouse drags on them into moves and
 * rotations. View events create a set of pictures for each view and keep it in place; a mouse move
 * finds the handle under the pointer and highlights it; a press holds on to that handle until the
 * release. The handle held decides between moving and turning, and about which end. The whole drag
 * is one step for undo, which opens with the first real movement and closes with the release,
 * before the cross is centred on the item and everything is drawn again.
 */
#include "VexelView/items/xImplantPinSelectedTool.h"

#include <QCoreApplication>
#include <QImage>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/xImplantPinTool.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

using namespace views;

// What is drawn for the item in one view. The set is made at the view's first event and must go
// when the view is destroyed.
struct xImplantPinSelectedTool::Icons {
    explicit Icons(xViewWidgetBase& view)
        : Arc(view), Sprites{ViewSprite(view), ViewSprite(view), ViewSprite(view)}, Centre(view), Angle(view) {
        Centre.SetImage(HandlePicture(int(12 * xViewWidgetParams::sPixelRatio), Qt::red));
    }
    ViewDrawing Arc;        // from upright to the axis
    ViewSprite Sprites[3];  // by handle
    ViewSprite Centre;      // about which it turns
    ViewSprite Angle;
    // The colour each handle's picture was last made in. Zero means none yet: the colours compared
    // with it are opaque and so never zero.
    std::array<QRgb, 3> Shown{};
};

static constexpr int IconSize = 26;

QString xImplantPinSelectedTool::Text(const char* text) {
    return QCoreApplication::translate("xImplantPinSelectedTool", text);
}

xImplantPinSelectedTool::xImplantPinSelectedTool(ViewHost& host, TPin& item) : m_host(host), m_item(item) {
    // From here on this object receives view events, so the destructor has to unregister it, and
    // the host has to outlive it.
    m_host.Events.Cameras.Register(this);
    ConnectButtons();
}

xImplantPinSelectedTool::~xImplantPinSelectedTool() {
    m_host.Events.Cameras.Unregister(this);
}

// Handles.

bool xImplantPinSelectedTool::ShowsRotation(const xViewWidgetBase* view) const {
    return m_item.IsEnabled() && std::abs(Dot(m_item.Pose().Axis, view->GetWidgetNormal())) < 0.8;
}

// Drawing and finding both use this, so a handle is gripped just where it is shown. The ends
// differ between slices and 3D views.
VolumePoint xImplantPinSelectedTool::PlaceOf(Handle handle, const xViewWidgetBase* view) const {
    VolumePoint bottom, top;
    m_item.GetRotatePoints(bottom, top, !Is3DLike(view->GetImageType()));
    return handle == Middle ? m_item.GetOrigin() : handle == Bottom ? bottom : top;
}

void xImplantPinSelectedTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    const TImageType type = view->GetImageType();
    if (type == TImageType::STLSurface || type == TImageType::Preview3D) return;
    // Comes before the icons are erased, while the view can still be used. A hidden view loses its
    // buttons but keeps its icons.
    if (view == m_buttonView && (event == TViewEvent::Destroyed || event == TViewEvent::Hidden)) CloseButtons();
    if (event == TViewEvent::Destroyed) {
        m_icons.erase(view);
    } else if (event != TViewEvent::Hidden) {
        std::unique_ptr<Icons>& icons = m_icons[view];
        if (!icons) icons = std::make_unique<Icons>(*view);
        UpdateIcons(view);
    }
}

void xImplantPinSelectedTool::UpdateIcons(xViewWidgetBase* view) {
    const auto found = m_icons.find(view);
    if (found == m_icons.end()) return;
    const bool is3D = view->GetImageType() == TImageType::View3D;
    const bool shown = m_item.IsVisible() && (is3D || m_item.IsVisibleOnView(view)), turns = ShowsRotation(view);
    const auto centre = [view](ViewSprite& sprite, const VolumePoint& place) {
        const DisplayPoint at = view->WorldToDisplay(place);
        // Sprites are placed by a corner, so half their size is taken off to centre them.
        sprite.SetPosition(at.v[0] - sprite.Width() / 2.0, at.v[1] - sprite.Height() / 2.0);
    };
    for (const Handle handle : {Middle, Bottom, Top}) {
        ViewSprite& sprite = found->second->Sprites[handle];
        // In 3D there is no grip in the middle, as the body itself can be taken there; see Find.
        const bool visible = shown && (handle == Middle ? !is3D : turns);
        sprite.SetVisible(visible);
        if (!visible) continue;
        const QColor color = handle == m_handle ? QColor(Qt::white) : m_item.GetOriginalColor().lighter(130);
        // Making a picture is needed for a new colour only. A mere change of place, as in a drag,
        // keeps the old one.
        if (found->second->Shown[handle] != color.rgb()) {
            const int pixels = int(IconSize * xViewWidgetParams::sPixelRatio);
            sprite.SetImage(handle == Middle ? GripPicture(pixels, color) : RotationPicture(pixels, color));
            found->second->Shown[handle] = color.rgb();
        }
        centre(sprite, PlaceOf(handle, view));
    }
    // The red point marks the fixed end, and is shown once a turn has really begun.
    const bool tilting = m_leftDrag && m_moved && m_handle != Middle;
    found->second->Centre.SetVisible(tilting);
    if (tilting) centre(found->second->Centre, m_item.GetRotateOrigin(TurnsAbout()));
    UpdateArch(*view, *found->second, shown);
    if (view == m_buttonView) m_buttons.MoveTo(*view, MiddleOn(*view));
}

/// In cross-sections, how far the item leans towards cheek or tongue.
void xImplantPinSelectedTool::UpdateArch(const xViewWidgetBase& view, Icons& icons, bool shown) const {
    // Cleared before the checks, so that a view which no longer qualifies is left without an arc.
    icons.Arc.Clear();
    const DisplayPoint centre = view.WorldToDisplay(m_item.GetOrigin()),
                       tip = view.WorldToDisplay(m_item.GetOrigin() + m_item.Pose().Axis * 10);
    const double x = tip.v[0] - centre.v[0], y = tip.v[1] - centre.v[1];
    // An axis that points at the viewer has almost no length on the screen, and so no direction to
    // measure.
    shown &= view.GetImageType() == TImageType::CrossSection && std::hypot(x, y) > 1e-3 &&
             ReadIntegerSetting("Implant", "ShowBLAngle", 0) == 1;
    icons.Angle.SetVisible(shown);
    if (!shown) return;
    // Measured from the nearer vertical, up or down. For x = 1 and y = 10 the axis is at 84.3
    // degrees, upright is 90 and the lean -5.7; the label shows 5.7.
    const double upright = y < 0 ? -M_PI / 2 : M_PI / 2, lean = std::remainder(std::atan2(y, x) - upright, 2 * M_PI);
    const double radius = view.DisplaySize().height() / 3.;
    icons.Arc.Fan(centre, radius, upright, lean, QColor(255, 255, 0, 77));
    icons.Angle.SetText(QStringLiteral("%1°").arg(std::abs(lean) * 180 / M_PI, 0, 'f', 1), ViewFont(20, true),
                        Qt::yellow);
    const double aside = IconSize * xViewWidgetParams::sPixelRatio;  // beside the handles
    icons.Angle.SetPosition(centre.v[0] + radius / 2 * std::cos(upright + lean) + aside,
                            centre.v[1] + radius / 2 * std::sin(upright + lean) - icons.Angle.Height() / 2.);
}

// The end opposite the one being dragged stays fixed.
TurnAbout xImplantPinSelectedTool::TurnsAbout() const {
    return m_handle == Bottom ? TurnAbout::Top : TurnAbout::Bottom;
}

xImplantPinSelectedTool::Handle xImplantPinSelectedTool::Find(int x, int y, const xViewWidgetBase* view) const {
    const bool is3D = Is3DLike(view->GetImageType());
    if (!m_item.IsVisible() || (!is3D && !m_item.IsVisibleOnView(view))) return Nothing;
    Handle best = Nothing;
    // How far from a handle's centre the pointer may be: 26 * 0.75 = 19.5 pixels at a ratio of 1.
    // Where handles overlap, the nearest wins, and at equal distance the earlier in the list.
    double nearest = IconSize * xViewWidgetParams::sPixelRatio * 0.75;
    for (const Handle handle : {Middle, Bottom, Top}) {
        if (handle == Middle ? is3D : !ShowsRotation(view)) continue;
        const DisplayPoint at = view->WorldToDisplay(PlaceOf(handle, view));
        const double distance = std::hypot(at.v[0] - x, at.v[1] - y);
        if (distance < nearest) nearest = distance, best = handle;
    }
    // Away from the turning handles, a hit on the body in 3D counts as the middle and so moves the
    // item.
    return best == Nothing && is3D && m_item.HitDistance(*view, x, y) < HUGE_VAL ? Middle : best;
}

// Does nothing for the same handle, so moving the mouse over one spot costs no drawing. Otherwise
// all views change colour together, though only the slices are rendered here.
void xImplantPinSelectedTool::Highlight(Handle handle) {
    if (handle == m_handle) return;
    m_handle = handle;
    for (const auto& [view, icons] : m_icons) {
        UpdateIcons(view);
        if (!Is3DLike(view->GetImageType())) view->Render(0);
    }
}

// Mouse.

bool xImplantPinSelectedTool::OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys,
                                          xViewWidgetBase* view) {
    if (!m_icons.contains(view)) return false;
    // During a drag no handle is looked for, so the pointer may leave the handle without losing
    // it.
    if (m_leftDrag) {
        if (m_handle == Nothing) return false;
        Drag(x, y, lastX, lastY, view);
        return true;
    }
    Highlight(Find(x, y, view));
    FollowButtons(x, y, view);
    if (m_handle == Nothing) return false;
    m_host.ShowInfo(m_handle == Middle ? Text("Move Object") : Text("Rotate Object"));
    view->setCursor(Qt::PointingHandCursor);
    return true;
}

bool xImplantPinSelectedTool::OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) {
    // Kept even if no drag begins; the first movement in Drag starts from here.
    m_press[0] = x, m_press[1] = y;
    m_moved = false;
    if (keys != 0 || !m_icons.contains(view)) return false;
    Highlight(Find(x, y, view));  // a press may come without a move before it
    m_leftDrag = m_handle != Nothing;
    if (m_leftDrag) CloseButtons();
    return m_leftDrag;
}

void xImplantPinSelectedTool::Drag(int x, int y, int lastX, int lastY, xViewWidgetBase* view) {
    view->setCursor(Qt::PointingHandCursor);
    if (!m_item.IsEnabled() || (x == lastX && y == lastY)) return;
    // The first movement opens the step for undo, so a plain click leaves none. It also counts
    // from the press: pressed at 100 and first reported from 103 to 105, the item moves by 5 and
    // not by 2.
    if (!std::exchange(m_moved, true)) {
        m_step.emplace(m_item, m_handle == Middle ? Text("Move Object") : Text("Rotate Object"));
        lastX = m_press[0], lastY = m_press[1];
    }
    const VolumePoint origin = m_item.GetOrigin();
    // Both pixels are taken at the depth of the item's origin, so that it keeps up with the
    // pointer.
    const VolumePoint from = PointUnder(lastX, lastY, *view, origin), to = PointUnder(x, y, *view, origin);
    if (m_handle == Middle) {
        m_item.Move(to - from);
    } else {
        m_item.Rotate(from, to, view->GetWidgetNormal(), TurnsAbout());
    }
    DrawMoving(m_host, *view);
}

bool xImplantPinSelectedTool::OnMouseLeftEndDrag(int x, int y, TToolModifierKeys, xViewWidgetBase* view) {
    // Lowers the flag at once, and ignores a release that ends no drag of this tool.
    if (!std::exchange(m_leftDrag, false)) return false;
    if (IxPresenterWindow* const space = m_host.FindPresenterWindow(TImageType::View3D, false)) {
        space->SetInteractive(false);
    }
    // Ends the step, so that what follows is no longer part of the change to the item.
    m_step.reset();
    Centre();
    m_host.Draw();
    Highlight(Find(x, y, view));
    return true;
}

// Moves the cross to the item, so that the slices follow it after a drag. Without an active cross
// nothing happens.
void xImplantPinSelectedTool::Centre() {
    TCoordinateSystem* const cross = m_host.Controls() ? m_host.Controls()->GetActiveWheelControl(nullptr) : nullptr;
    if (cross) cross->SetCenter(m_item, nullptr);
}

bool xImplantPinSelectedTool::OnMouseRightBeginDrag(int x, int y, TToolModifierKeys, xViewWidgetBase*) {
    // Shares the place of the press with the left button; the release compares with it to tell a
    // click from a drag.
    m_press[0] = x, m_press[1] = y;
    CloseButtons();
    return false;
}

bool xImplantPinSelectedTool::OnMouseRightEndDrag(int x, int y, TToolModifierKeys, xViewWidgetBase* view) {
    // More than one pixel of movement is a drag and opens no menu, nor does a click beside the
    // item.
    if (std::abs(x - m_press[0]) > 1 || std::abs(y - m_press[1]) > 1 || Find(x, y, view) == Nothing) return false;
    const double ratio = view->devicePixelRatioF();
    // Goes from device pixels counted from below to Qt's logical ones counted from above. At a
    // ratio of 2 in a view 300 high, y = 100 becomes 300 - 50 = 250.
    return m_host.ShowObjectPopup(&m_item, view->mapToGlobal(QPoint(int(x / ratio), int(view->height() - y / ratio))));
}
