#pragma once

#include <memory>
#include <vector>

#include "VexelView/items/xImplantPinSelectedTool.h"
#include "VexelView/items/xImplantPinTool.h"

/// The planner's usual tool: handles on the selected implant or pin, marks on the others, by which a click selects
/// them.
class xImplantPinSelectionTool : public xActiveTool {
public:
    explicit xImplantPinSelectionTool(ViewHost& host);
    ~xImplantPinSelectionTool() override;

    /// Makes the tools anew for the present selection.
    void LoadSelection();
    void ClearSelection();

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnKeyPress(const QString& key, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void DeleteFromItem(TObject3D* item) override;

private:
    /// The items that have handles or marks, the selected one first.
    std::vector<TPin*> Items() const;
    void Pass(xViewWidgetBase* view, TViewEvent event);
    xImplantPinTool* Pick(int x, int y, xViewWidgetBase* view);

    ViewHost& m_host;
    std::unique_ptr<xImplantPinSelectedTool> m_selected;
    std::vector<std::unique_ptr<xImplantPinTool>> m_others;
    std::vector<TPin*> m_items;  // for which the tools were made
    int m_press[2] = {0, 0};
    std::vector<xViewWidgetBase*> m_views;  // new tools appear in them at once
};
