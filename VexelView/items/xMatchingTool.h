#pragma once

#include <map>
#include <memory>
#include <optional>

#include "VexelView/core/Coordinates.h"
#include "VexelView/items/TNaviButtons.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xEventManager.h"

class TItem3DCollection;
class ViewHost;

/// Moves and turns the objects that the plan holds together: a handle in their middle, and a ring about the point that
/// they turn around. That one moves with Ctrl held. Keys do the same in steps, and buttons around their middle move
/// them.
class xMatchingTool : public xActiveTool, public IxViewWidgetCameraEvent {
public:
    xMatchingTool(ViewHost& host, TItem3DCollection& plan);
    ~xMatchingTool() override;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnKeyPress(const QString& key, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) override { Update(view); }

private:
    enum class Part { Nothing, Middle, Ring, Centre };
    struct Drawing;

    VolumePoint Middle() const;
    /// The middle, until the user puts it elsewhere.
    VolumePoint Centre() const { return Middle() + m_aside; }
    Part Find(int x, int y, TToolModifierKeys keys, const xViewWidgetBase* view) const;
    void Move(const VolumeVector& by);
    void Turn(double radians, const VolumeVector& axis);
    void Update(xViewWidgetBase* view);
    void FollowButtons(int x, int y, xViewWidgetBase* view);
    void ButtonPressed(int button);

    ViewHost& m_host;
    TItem3DCollection& m_plan;
    std::map<xViewWidgetBase*, std::unique_ptr<Drawing>> m_drawings;
    VolumeVector m_aside;
    Part m_part = Part::Nothing;
    VolumePoint m_last;
    double m_turned = 0;
    std::optional<PlanStep> m_step;
    TNaviButtons m_buttons;
    xViewWidgetBase* m_buttonView = nullptr;  // while they are open
};
