#include "VexelView/items/xImplantPinSelectedTool.h"

#include <QCoreApplication>
#include <QImage>

#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/xImplantPinTool.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/cursors.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"

using namespace views;

struct xImplantPinSelectedTool::Icons {
    explicit Icons(xViewWidgetBase& view)
        : Sprites{ViewSprite(view), ViewSprite(view), ViewSprite(view)}, Centre(view) {
        Centre.SetImage(HandlePicture(int(12 * xViewWidgetParams::sPixelRatio), Qt::red));
    }
    ViewSprite Sprites[3];  // by handle
    ViewSprite Centre;      // about which it turns
    std::array<QRgb, 3> Shown{};
};

static constexpr int IconSize = 26;

QString xImplantPinSelectedTool::Text(const char* text) {
    return QCoreApplication::translate("xImplantPinSelectedTool", text);
}

xImplantPinSelectedTool::xImplantPinSelectedTool(ViewHost& host, TPin& item) : m_host(host), m_item(item) {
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

VolumePoint xImplantPinSelectedTool::PlaceOf(Handle handle, const xViewWidgetBase* view) const {
    VolumePoint bottom, top;
    m_item.GetRotatePoints(bottom, top, !Is3DLike(view->GetImageType()));
    return handle == Middle ? m_item.GetOrigin() : handle == Bottom ? bottom : top;
}

void xImplantPinSelectedTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    const TImageType type = view->GetImageType();
    if (type == TImageType::STLSurface || type == TImageType::Preview3D) return;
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
        sprite.SetPosition(at.v[0] - sprite.Width() / 2.0, at.v[1] - sprite.Height() / 2.0);
    };
    for (const Handle handle : {Middle, Bottom, Top}) {
        ViewSprite& sprite = found->second->Sprites[handle];
        const bool visible = shown && (handle == Middle ? !is3D : turns);
        sprite.SetVisible(visible);
        if (!visible) continue;
        const QColor color = handle == m_handle ? QColor(Qt::white) : m_item.GetOriginalColor().lighter(130);
        if (found->second->Shown[handle] != color.rgb()) {
            const int pixels = int(IconSize * xViewWidgetParams::sPixelRatio);
            sprite.SetImage(handle == Middle ? GripPicture(pixels, color) : RotationPicture(pixels, color));
            found->second->Shown[handle] = color.rgb();
        }
        centre(sprite, PlaceOf(handle, view));
    }
    const bool tilting = m_leftDrag && m_moved && m_handle != Middle;
    found->second->Centre.SetVisible(tilting);
    if (tilting) centre(found->second->Centre, m_item.GetRotateOrigin(TurnsAbout()));
    if (view == m_buttonView) m_buttons.MoveTo(*view, MiddleOn(*view));
}

TurnAbout xImplantPinSelectedTool::TurnsAbout() const {
    return m_handle == Bottom ? TurnAbout::Top : TurnAbout::Bottom;
}

xImplantPinSelectedTool::Handle xImplantPinSelectedTool::Find(int x, int y, const xViewWidgetBase* view) const {
    const bool is3D = Is3DLike(view->GetImageType());
    if (!m_item.IsVisible() || (!is3D && !m_item.IsVisibleOnView(view))) return Nothing;
    Handle best = Nothing;
    double nearest = IconSize * xViewWidgetParams::sPixelRatio * 0.75;
    for (const Handle handle : {Middle, Bottom, Top}) {
        if (handle == Middle ? is3D : !ShowsRotation(view)) continue;
        const DisplayPoint at = view->WorldToDisplay(PlaceOf(handle, view));
        const double distance = std::hypot(at.v[0] - x, at.v[1] - y);
        if (distance < nearest) nearest = distance, best = handle;
    }
    return best == Nothing && is3D && m_item.HitDistance(*view, x, y) < HUGE_VAL ? Middle : best;
}

void xImplantPinSelectedTool::Highlight(Handle handle) {
    if (handle == m_handle) return;
    m_handle = handle;
    for (const auto& [view, icons] : m_icons) {
        UpdateIcons(view);
        if (!Is3DLike(view->GetImageType())) view->Render(0);
    }
}

// Mouse.

VolumePoint xImplantPinSelectedTool::PointAt(int x, int y, const xViewWidgetBase* view) const {
    if (!Is3DLike(view->GetImageType())) return view->DisplayToWorld(x, y);
    VolumePoint eye;
    VolumeVector ray;
    const VolumePoint origin = m_item.GetOrigin();
    view->GetWorldPointRay(x, y, origin, eye, ray);
    const VolumeVector normal = view->GetWidgetNormal();
    const double along = Dot(ray, normal);
    return std::abs(along) < 1e-9 ? origin : eye + ray * (Dot(origin - eye, normal) / along);
}

bool xImplantPinSelectedTool::OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys,
                                          xViewWidgetBase* view) {
    if (!m_icons.contains(view)) return false;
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
    if (!std::exchange(m_moved, true)) {
        m_step.emplace(m_item, m_handle == Middle ? Text("Move Object") : Text("Rotate Object"));
        lastX = m_press[0], lastY = m_press[1];
    }
    const VolumePoint from = PointAt(lastX, lastY, view), to = PointAt(x, y, view);
    if (m_handle == Middle) {
        m_item.Move(to - from);
    } else {
        m_item.Rotate(from, to, view->GetWidgetNormal(), TurnsAbout());
    }
    Refresh(view);
}

void xImplantPinSelectedTool::Refresh(xViewWidgetBase* view) {
    if (ReadIntegerSetting("MainSettings", "RefreshAll2D", 1) == 0) {
        view->Render(1);
        return;
    }
    IxPresenterWindow* const space = m_host.FindPresenterWindow(TImageType::View3D, false);
    if (space) space->SetInteractive(true);
    m_host.Draw();
}

bool xImplantPinSelectedTool::OnMouseLeftEndDrag(int x, int y, TToolModifierKeys, xViewWidgetBase* view) {
    if (!std::exchange(m_leftDrag, false)) return false;
    if (IxPresenterWindow* const space = m_host.FindPresenterWindow(TImageType::View3D, false)) {
        space->SetInteractive(false);
    }
    m_step.reset();
    Centre();
    m_host.Draw();
    Highlight(Find(x, y, view));
    return true;
}

void xImplantPinSelectedTool::Centre() {
    TCoordinateSystem* const cross = m_host.Controls() ? m_host.Controls()->GetActiveWheelControl(nullptr) : nullptr;
    if (cross) cross->SetCenter(m_item, nullptr);
}

bool xImplantPinSelectedTool::OnMouseRightBeginDrag(int x, int y, TToolModifierKeys, xViewWidgetBase*) {
    m_press[0] = x, m_press[1] = y;
    CloseButtons();
    return false;
}

bool xImplantPinSelectedTool::OnMouseRightEndDrag(int x, int y, TToolModifierKeys, xViewWidgetBase* view) {
    if (std::abs(x - m_press[0]) > 1 || std::abs(y - m_press[1]) > 1 || Find(x, y, view) == Nothing) return false;
    const double ratio = view->devicePixelRatioF();
    return m_host.ShowObjectPopup(&m_item, view->mapToGlobal(QPoint(int(x / ratio), int(view->height() - y / ratio))));
}
