#pragma once

#include <map>
#include <memory>
#include <vector>

#include "VexelView/views/ViewPlane.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xEventManager.h"

class QColor;
class ViewDrawing;
class xViewWidget3D;

/// Base of the tools by which the slices steer a 3-D view: handles that the mouse drags over a slice.
class SpaceTool : public xActiveTool, public IxViewWidgetCameraEvent {
public:
    explicit SpaceTool(xViewWidget3D& space);
    ~SpaceTool() override;

    xViewWidget3D& Space() const { return m_space; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void OnCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) override;

protected:
    struct Handle {
        DisplayPoint At;
        int Kind = 0;  ///< the tool's own number
        bool Turns = false;
        QColor Color;
    };
    /// What a slice shows: the handles, and lines and areas beneath them.
    virtual std::vector<Handle> Show(const xViewWidgetBase& view, ViewDrawing& lines) const = 0;
    /// Both places lie in the slice.
    virtual void Drag(int kind, const VolumePoint& from, const VolumePoint& to, const xViewWidgetBase& view) = 0;
    virtual QString Hint(int kind) const = 0;
    /// A press, or a drag, beside the handles. The slice uses it too.
    virtual void Point(const VolumePoint&, const xViewWidgetBase&) {}

private:
    struct Drawing;

    const Handle* Find(int x, int y, xViewWidgetBase* view) const;
    void Update(xViewWidgetBase* view);

    xViewWidget3D& m_space;
    std::map<xViewWidgetBase*, std::unique_ptr<Drawing>> m_drawings;
    int m_kind = -1;  // of the handle that is dragged
    VolumePoint m_last;
};
