#pragma once

#include <QObject>
#include <QPolygonF>
#include <map>
#include <memory>
#include <optional>

#include "VexelView/core/Coordinates.h"
#include "VexelView/core/TUndoObject.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xEventManager.h"

class MeasurementMarks;
class TGraphVTK;
class TItem2D;
class ViewHost;
struct MeasurementLook;

/// Draws one measurement in the views and lets the mouse place and edit it. The manager of the measurements hands it
/// its events. A deleted item keeps its tool, since undo may bring it back.
class xMeasurementTool : public QObject, public xActiveTool, public IxViewWidgetCameraEvent {
public:
    xMeasurementTool(ViewHost& host, TItem2D& item);
    ~xMeasurementTool() override;

    TItem2D& GetOwner() const { return m_item; }
    bool IsDrawing() const;  ///< points are still missing
    /// Ends the drawing with the points that are there. They must be enough.
    void Finish(xViewWidgetBase* view);
    bool HasEnoughPoints() const;
    void UpdateWidget();  ///< in every view
    /// The mouse is on something else.
    void Leave();
    QRectF LabelRect(const xViewWidgetBase* view) const;
    QPolygonF Lines(const xViewWidgetBase* view) const;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    /// Opens the context menu of the label.
    bool OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void OnCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) override;

private:
    enum class Part { Nothing, Point, Label, Graph, Profile };
    struct Drawn;  // in one view

    bool IsOutline() const;
    bool Belongs(const xViewWidgetBase* view) const;
    /// Where a point under the mouse lies. Nothing beside the patient in a 3-D view.
    std::optional<VolumePoint> Place(int x, int y, xViewWidgetBase* view) const;
    bool AddPoint(int x, int y, xViewWidgetBase* view);
    void Aim(int x, int y, xViewWidgetBase* view);
    Part Find(int x, int y, xViewWidgetBase* view, int& point) const;
    bool Hover(int x, int y, xViewWidgetBase* view);
    void DrawAlong(int x, int y, xViewWidgetBase* view);  ///< an outline, free-hand
    void Drag(int x, int y, xViewWidgetBase* view);
    void Conclude();

    /// The points with the one under the mouse while the user draws.
    std::vector<VolumePoint> Outline(const xViewWidgetBase* view) const;
    void Update(xViewWidgetBase* view);
    void UpdateGraph(Drawn& drawn, xViewWidgetBase* view);

    ViewHost& m_host;
    TItem2D& m_item;
    std::map<xViewWidgetBase*, std::unique_ptr<Drawn>> m_drawn;
    std::optional<VolumePoint> m_aim;  // the point that the next click would place
    Part m_hot = Part::Nothing;
    int m_point = -1;
    QPointF m_grip;                       // from the mouse to what it drags
    std::unique_ptr<UndoState> m_before;  // a drag changes the item
    bool m_moved = false;
    int m_pressX = 0, m_pressY = 0;
};
