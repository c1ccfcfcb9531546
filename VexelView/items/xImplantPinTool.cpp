/*
 * Marks an implant or pin with a sprite in each slice and tells how near the mouse is to it. A
 * view gets its sprite at its first event, and camera changes make the sprite follow the item's
 * origin. Picking measures to that same origin, or tests the item itself in space, where there is
 * no sprite. The free functions convert mouse positions and redraw during a drag.
 */
#include "VexelView/items/xImplantPinTool.h"

#include <QImage>
#include <QPainter>

#include "VexelView/items/TPin.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/ViewSprite.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/CursorPictures.h"

QImage GripPicture(int pixels, const QColor& color) {
    return DrawSquare(pixels, 24, [&](QPainter& painter) {
        // Drawn twice, a wide dark stroke below a narrow coloured one, so that the grip stands out
        // on bright images too.
        for (const auto& [pen, width] : {std::pair{QColor(0, 0, 0, 170), 4.0}, std::pair{color, 1.8}}) {
            painter.setPen(QPen(pen, width, Qt::SolidLine, Qt::RoundCap));
            painter.drawEllipse(QRectF(5, 5, 14, 14));
            painter.drawLine(QPointF(12, 9.5), QPointF(12, 14.5));
            painter.drawLine(QPointF(9.5, 12), QPointF(14.5, 12));
        }
    });
}

VolumePoint PointUnder(int x, int y, const xViewWidgetBase& view, const VolumePoint& place) {
    if (!Is3DLike(view.GetImageType())) return view.DisplayToWorld(x, y);
    VolumePoint eye;
    VolumeVector ray;
    view.GetWorldPointRay(x, y, place, eye, ray);
    // Cuts the ray with the plane through place that faces the view. If place lies 100 away along
    // the normal and the ray advances 0.5 along it, the ray is taken 200 times. A ray almost
    // parallel to the plane would divide by nearly zero, so place itself is returned.
    const VolumeVector normal = view.GetWidgetNormal();
    const double along = views::Dot(ray, normal);
    return std::abs(along) < 1e-9 ? place : eye + ray * (views::Dot(place - eye, normal) / along);
}

QPointF InWidget(const xViewWidgetBase& view, double x, double y) {
    // Turns device pixels from the bottom into logical ones from the top: at ratio 2 and height
    // 300, y 100 gives 300 - 1 - 50 = 249.
    const double ratio = view.devicePixelRatioF();
    return {x / ratio, view.height() - 1 - y / ratio};
}

void DrawMoving(ViewHost& host, xViewWidgetBase& view) {
    // With the setting at 0 only the view being dragged in is drawn.
    if (ReadIntegerSetting("MainSettings", "RefreshAll2D", 1) == 0) return view.Render(1);
    IxPresenterWindow* const space = host.FindPresenterWindow(TImageType::View3D, false);
    if (space) space->SetInteractive(true);
    host.Draw();
}

xImplantPinTool::xImplantPinTool(ViewHost& host, TPin& item) : m_host(host), m_item(item) {
    m_host.Events.Cameras.Register(this);
}

xImplantPinTool::~xImplantPinTool() {
    m_host.Events.Cameras.Unregister(this);
}

void xImplantPinTool::OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) {
    if (event == TViewEvent::Destroyed) {
        m_icons.erase(view);
    } else if (event != TViewEvent::Hidden && !Is3DLike(view->GetImageType())) {
        std::unique_ptr<ViewSprite>& icon = m_icons[view];
        if (!icon) {
            icon = std::make_unique<ViewSprite>(*view);
            icon->SetImage(GripPicture(int(IconSize * xViewWidgetParams::sPixelRatio), m_item.GetColor()));
        }
        UpdateIcons(view);
    }
}

void xImplantPinTool::UpdateIcons(xViewWidgetBase* view) {
    const auto found = m_icons.find(view);
    if (found == m_icons.end()) return;
    ViewSprite& icon = *found->second;
    const DisplayPoint at = view->WorldToDisplay(m_item.GetOrigin());
    // The origin is the icon's middle: at 200, 100 a sprite of 24 by 24 starts at 188, 88.
    icon.SetPosition(at.v[0] - icon.Width() / 2.0, at.v[1] - icon.Height() / 2.0);
    icon.SetVisible(m_item.IsVisible() && m_item.IsVisibleOnView(view));
}

void xImplantPinTool::SetHovered(bool hovered) {
    // Mouse moves call this again and again, so views are drawn only on a change.
    if (hovered == m_hovered) return;
    m_hovered = hovered;
    for (const auto& [view, icon] : m_icons) {
        icon->SetImage(GripPicture(icon->Width(), hovered ? QColor(Qt::white) : m_item.GetColor()));
        view->Render(0);
    }
}

// Changes the result only when nearer than what it holds, so one result can go through many tools;
// at equal distance the earlier one stays. A slice allows IconSize logical pixels around the
// origin, while a hit in space counts as 0.
bool xImplantPinTool::OnPick(int x, int y, TToolModifierKeys, xViewWidgetBase* view, xToolPickResult& result) {
    if (!m_item.IsVisible()) return false;
    double distance = HUGE_VAL;
    if (Is3DLike(view->GetImageType())) {
        if (m_item.HitDistance(*view, x, y) < HUGE_VAL) distance = 0;
    } else if (m_icons.contains(view) && m_item.IsVisibleOnView(view)) {
        const DisplayPoint at = view->WorldToDisplay(m_item.GetOrigin());
        distance = std::hypot(at.v[0] - x, at.v[1] - y);
        if (distance > IconSize * xViewWidgetParams::sPixelRatio) return false;
    }
    if (distance == HUGE_VAL || distance >= result.Distance) return false;
    result = {distance, true, this};
    return true;
}

bool xImplantPinTool::OnMouseMove(int, int, int, int, TToolModifierKeys, xViewWidgetBase*) {
    return m_hovered;
}
