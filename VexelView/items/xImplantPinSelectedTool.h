#pragma once

#include <optional>
#include <unordered_map>

#include "VexelView/items/TNaviButtons.h"
#include "VexelView/items/TPin.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xEventManager.h"

class ViewHost;
class xViewWidgetBase;

/// Moves and turns the selected implant or pin by three handles: one at its middle, and one beyond either end that
/// tilts it about the other. Keys and the buttons around its middle do the same in steps. A drag is one undo step.
class xImplantPinSelectedTool : public xActiveTool, public IxViewWidgetCameraEvent {
public:
    xImplantPinSelectedTool(ViewHost& host, TPin& item);
    ~xImplantPinSelectedTool() override;

    TPin& Item() const { return m_item; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnKeyPress(const QString& key, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void OnCameraChanged(IxViewWidgetCameraEvent*, xViewWidgetBase* view) override { UpdateIcons(view); }
    void UpdateIcons(xViewWidgetBase* view) override;
    /// Centres the views on the item.
    void Centre();

private:
    enum Handle { Nothing = -1, Middle, Bottom, Top };
    struct Icons;

    Handle Find(int x, int y, const xViewWidgetBase* view) const;
    /// Tilting only makes sense where the axis lies about in the view's plane.
    bool ShowsRotation(const xViewWidgetBase* view) const;
    VolumePoint PlaceOf(Handle handle, const xViewWidgetBase* view) const;
    void Highlight(Handle handle);
    void Drag(int x, int y, int lastX, int lastY, xViewWidgetBase* view);
    void UpdateArch(const xViewWidgetBase& view, Icons& icons, bool shown) const;
    TurnAbout TurnsAbout() const;  ///< while a handle at an end is dragged
    static QString Text(const char* text);

    // Steps, by keys and by the buttons around the middle.
    void Finish(const char* undoName, const std::function<void()>& change);
    void ConnectButtons();
    void FollowButtons(int x, int y, xViewWidgetBase* view);
    void CloseButtons();
    QPointF MiddleOn(const xViewWidgetBase& view) const;
    void ButtonPressed(int button);
    void TurnTo(int degrees);

    ViewHost& m_host;
    TPin& m_item;
    std::unordered_map<xViewWidgetBase*, std::unique_ptr<Icons>> m_icons;
    Handle m_handle = Nothing;
    bool m_moved = false;
    int m_press[2] = {0, 0};
    std::optional<PlanStep> m_step;  ///< of a drag
    TNaviButtons m_buttons;
    xViewWidgetBase* m_buttonView = nullptr;  // while they are open
    bool m_turning = false;                   // by their slider
};
