#pragma once

#include <QPointer>
#include <memory>
#include <optional>
#include <unordered_map>

#include "VexelView/core/Coordinates.h"
#include "VexelView/scene/PlanStep.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xEventManager.h"

class CurveMarks;
class TCurve3D;
class ViewHost;

/// Draws and edits a curve by its points: a press on free space appends one, on the curve inserts one; points are
/// dragged, and deleted from their context menu. Panoramic curves are edited on the axial view, airways on the
/// sagittal one, nerves in every slice and in the panorama.
class xCurveTool : public xActiveTool, public IxViewWidgetCameraEvent {
public:
    xCurveTool(ViewHost& host, TCurve3D& curve);
    ~xCurveTool() override;

    bool OnMouseMove(int x, int y, int lastX, int lastY, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    bool OnMouseRightEndDrag(int x, int y, TToolModifierKeys keys, xViewWidgetBase* view) override;
    void OnViewWidgetEvent(xViewWidgetBase* view, TViewEvent event) override;
    void OnCameraChanged(IxViewWidgetCameraEvent* sender, xViewWidgetBase* view) override;

    /// The input point under a display position, or -1.
    int MouseOnPoint(int x, int y, const xViewWidgetBase* view) const;

private:
    bool Shows(const xViewWidgetBase* view) const;
    int InsertionPlace(int x, int y, const xViewWidgetBase* view) const;
    bool Hover(int x, int y, xViewWidgetBase* view);
    bool Drag(int x, int y, xViewWidgetBase* view);
    /// Gives a nerve's point that was set in the panorama its depth, or takes the user to where it can be seen.
    void PutIntoCanal(const xViewWidgetBase* view);
    void UpdateWidgets();
    void UpdateMarks();

    ViewHost& m_host;
    QPointer<TCurve3D> m_curve;  // may go before the tool does
    std::unordered_map<xViewWidgetBase*, std::unique_ptr<CurveMarks>> m_marks;
    int m_hover = -1;   // the point under the mouse, or in the hand
    int m_insert = -1;  // where a press on the curve puts a new one
    int m_pressX = 0, m_pressY = 0;
    bool m_asked = false;   // for another place than the one that was clicked
    bool m_moving = false;  // m_last is where the hand was
    VolumePoint m_last;
    std::optional<VolumePoint> m_before;  ///< where the point in the hand was taken up; a new one has no such place
    std::optional<PlanStep> m_step;       ///< of a drag
};
