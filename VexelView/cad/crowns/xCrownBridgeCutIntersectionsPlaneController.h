#pragma once

#include <functional>
#include <optional>

#include "VexelCAD/library/bridges/Cuts.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

class vtkActor;

/// A plane across crowns. A line drawn over the view makes it; then an arrow turns and pushes it, the ball at its
/// middle moves it, the rim widens it, and the ball behind it bends it to a dome. A part for tools.
class xCrownBridgeCutIntersectionsPlaneController : public xToolInput {
public:
    /// What lies beyond a drawn plane is on the side of `up`, as far as it has one.
    xCrownBridgeCutIntersectionsPlaneController(std::vector<vtkActor*> crowns, const ml::vec3d& up);

    const std::optional<bridges::CutPlane>& GetPlane() const { return m_plane; }
    void FlipDirection();
    std::function<void()> Changed;

    void OnViewWidgetEvent(xView* view, TViewEvent event) const {
        m_actors.OnViewWidgetEvent(view, event);
        m_handles.OnViewWidgetEvent(view, event);
    }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;

private:
    enum class Handle { None, Tip, Shaft, Middle, Depth, Rim };
    ml::vec3d Tip() const;
    ml::vec3d Behind() const;
    std::vector<ml::vec3d> Rim() const;
    Handle Find(int x, int y, const xViewWidget* view) const;
    void Drag(int x, int y, TModifierKeys keys, const xViewWidget* view);
    void DrawLine(int x, int y, const xViewWidget* view);
    void MakePlane(int x, int y, const xViewWidget* view);
    void Show();

    const std::vector<vtkActor*> m_crowns;
    const ml::vec3d m_up;
    std::optional<bridges::CutPlane> m_plane;
    Handle m_handle = Handle::None;
    bool m_dragging = false;
    double m_side = 1;  ///< on which the held arrow is, seen by the viewer
    ml::vec3d m_anchor;
    ml::vec3d m_from;  ///< where the line began, on the display
    struct Met {
        ml::vec3d place;
        vtkActor* crown;
    };
    std::vector<Met> m_met;  ///< under the line
    vtkNew<vtkPolyData> m_disc, m_rim, m_arrow, m_balls, m_held, m_line;
    ToolActors m_actors, m_handles{TRenderingLayer::Overlay};
};
