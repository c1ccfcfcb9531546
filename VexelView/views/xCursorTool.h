#pragma once

#include <memory>
#include <unordered_map>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/ObjectTypes.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xEventManager.h"

class TCoordinateSystem;
class ViewHost;

/// The crosshair in the slice views. Its lines show where the other views cut; their handles slide and turn the
/// other planes, thicken a slab and spread the cross-sections. The geometry belongs to the coordinate system.
class xCursorTool : public xActiveTool, public IxViewWidgetCameraEvent {
public:
    xCursorTool(ViewHost& host, TCoordinateSystem& cross);
    ~xCursorTool() override;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void OnCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) override;

private:
    struct Drawing;
    /// What lies under the mouse. For slabs and cross-sections `Target` is the view that the line stands for.
    struct Spot {
        THotSpotType Type = _CENTER_HOTSPOT;
        int Index = -1;
        xViewWidgetBase* Target = nullptr;
    };

    Spot Find(int x, int y, xViewWidgetBase* view) const;
    void Drag(int x, int y, xViewWidgetBase* view);
    TCoordinateSystem* Steering(xViewWidgetBase* view) const;
    TCoordinateSystem& Cross(xViewWidgetBase* view) const;
    void Update(xViewWidgetBase* view);
    void DrawAxis(Drawing& drawing, xViewWidgetBase* view, int axis);
    void DrawSlab(Drawing& drawing, xViewWidgetBase* view, int axis);
    void DrawCrossSections(Drawing& drawing, xViewWidgetBase* view);
    void DrawTurn(Drawing& drawing, xViewWidgetBase* view);

    ViewHost& m_host;
    TCoordinateSystem& m_cross;
    std::unordered_map<xViewWidgetBase*, std::unique_ptr<Drawing>> m_drawings;
    Spot m_spot;
    xViewWidgetBase* m_hotView = nullptr;
    bool m_dragging = false, m_moved = false;
    VolumePoint m_last, m_turnStart, m_turnEnd;
};
