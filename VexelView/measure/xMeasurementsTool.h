#pragma once

#include <QList>
#include <QPolygonF>
#include <memory>
#include <vector>

#include "VexelView/views/xActiveTool.h"

class DensityDisplay;
class TItem2D;
class ViewHost;
class xMeasurementTool;

/// Every measurement of the plan as the views show it. It runs beside whatever tool is in use. At most one measurement
/// is being drawn; while it is, the mouse belongs to it.
class xMeasurementsTool : public xActiveTool {
public:
    explicit xMeasurementsTool(ViewHost& host);
    ~xMeasurementsTool() override;

    enum class TMode {
        Create = 1,      ///< the mouse draws the item
        Clear = 2,       ///< forgets all items
        Rebuild = 3,     ///< shows what the plan holds
        Delete = 4,      ///< forgets the item
        FinishLast = 5,  ///< ends the drawing; one without enough points is dropped
    };
    /// False when nothing was done: one that is being drawn has points, and keeps the mouse.
    bool SetMode(TMode mode, TItem2D* item = nullptr);
    xMeasurementTool* Drawing() const;
    const std::vector<std::unique_ptr<xMeasurementTool>>& Tools() const { return m_tools; }
    /// What this tool's label should leave free in a view: the other measurements, and the labels that come first.
    QList<QPolygonF> LinesBeside(const xMeasurementTool& tool, const xViewWidgetBase* view) const;

    /// Colours the bone around the implants. Takes effect when the views are drawn.
    void ShowBoneDensity(bool on);
    bool IsBoneDensityShown() const { return m_density != nullptr; }

    void DeleteFromItem(TObject3D* item) override;
    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    /// A click ends an outline, or gives up a measurement that isn't finished.
    bool OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;

private:
    void Drop(TItem2D& item);

    ViewHost& m_host;
    std::vector<std::unique_ptr<xMeasurementTool>> m_tools;
    std::unique_ptr<DensityDisplay> m_density;
    xMeasurementTool* m_busy = nullptr;  // it took the button that is down
    int m_pressX = 0, m_pressY = 0;
};
