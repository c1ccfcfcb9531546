#pragma once

#include <QPointF>
#include <memory>
#include <unordered_map>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xEventManager.h"

class QColor;
class QImage;
class TPin;
class ViewHost;
class ViewSprite;

/// The handle by which items are grabbed: a ring with a cross.
QImage GripPicture(int pixels, const QColor& color);

/// What lies under the mouse: on the slice, and in space as deep as `place`.
VolumePoint PointUnder(int x, int y, const xViewWidgetBase& view, const VolumePoint& place);

/// Where a display position lies in the view's widget.
QPointF InWidget(const xViewWidgetBase& view, double x, double y);

/// While the mouse moves an item in a view: the other views as far as the user wants them to follow.
void DrawMoving(ViewHost& host, xViewWidgetBase& view);

/// Marks an implant or pin that isn't selected in the slices, and tells whether the mouse is over it.
class xImplantPinTool : public xActiveTool, public IxViewWidgetCameraEvent {
public:
    static constexpr int IconSize = 24;

    xImplantPinTool(ViewHost& host, TPin& item);
    ~xImplantPinTool() override;

    TPin& Item() const { return m_item; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnPick(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view, xToolPickResult& result) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) override { UpdateIcons(view); }
    void UpdateIcons(xViewWidgetBase* view) override;
    void SetHovered(bool hovered);

private:
    ViewHost& m_host;
    TPin& m_item;
    bool m_hovered = false;
    std::unordered_map<xViewWidgetBase*, std::unique_ptr<ViewSprite>> m_icons;
};
