#pragma once

#include "VexelCAD/library/ml/vec3.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/xWidget.h"

/// Draws a curve on the surface of a mesh. A press on the surface adds a point at its end, one on the curve puts a
/// point there, and points can be dragged. The last point dragged onto the first closes the curve; one pressed with
/// Control goes, and the curve dragged with Control moves as a whole. A line drawn close beside a closed curve takes
/// the place of the part along it, and a click there pulls the curve to it. Another button takes back a drag. For other
/// tools, which hand it their events. All places lie in the world.
class xCurveOnSurfaceWidget : public xWidget {
public:
    /// `owner` is the tool under which the history keeps the edits.
    xCurveOnSurfaceWidget(xMeshLabel* surface, xUndo* owner);

    std::function<void()> CurveChanged;  ///< also after undo
    /// How a closed curve comes along with the point of that number when it is dragged to a place, with which the
    /// result begins. Without it only the point moves.
    std::function<std::vector<ml::vec3d>(const std::vector<ml::vec3d>& before, int held, const ml::vec3d& to)> Pull;

    const std::vector<ml::vec3d>& GetControlPoints() const { return m_state.points; }
    void SetControlPoints(std::vector<ml::vec3d> points, bool closed);
    /// The same as an edit of the user, which can be undone.
    void Edit(std::vector<ml::vec3d> points, bool closed);
    /// A point dragged onto another then takes out those between them, on the shorter way.
    void SetEnableMerge(bool enable) { m_enableMerge = enable; }
    /// The curve may then lead from one loose piece of the surface to another, through the space between them.
    void SetEnableGaps(bool enable) { m_enableGaps = enable; }
    /// Free curves run through space: only new points lie on the surface, and the mouse drags them in front of it.
    /// Without it those that were dragged away return to the surface.
    void SetFree(bool free);
    /// The points of a closed curve are otherwise there only while the mouse is at it.
    void SetShowControlPointsWhenClosed(bool show);
    bool GetClosed() const { return m_state.closed; }
    /// The one under the mouse, or -1.
    int FindControlPoint(int x, int y, xViewWidget* view) const { return Find(x, y, view).point; }
    /// Whether it is under the mouse, at a point or between them.
    bool IsAt(int x, int y, xViewWidget* view) const;
    /// Along the surface, from edge to edge. `closed` also joins the ends of an open curve; it never repeats its first
    /// point.
    std::vector<ml::vec3f> GetPath(bool closed) const;

    QString GetLabel() const override { return QObject::tr("Selection Curve"); }
    void Show() override { m_actors.SetVisibility(true); }
    void Hide() override { m_actors.SetVisibility(false); }
    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseRightBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) override { m_actors.OnViewWidgetEvent(view, event); }

private:
    friend class xCurveOnSurfaceUndo;
    struct State {
        std::vector<ml::vec3d> points;
        bool closed = false;
    };
    enum class Drag { None, Moves, MovesAll, Removes, Redraws };
    struct Under {
        int point = -1;  ///< a control point
        int piece = -1;  ///< of the curve, behind the control point of that number
        bool surface = false;
        ml::vec3d place;  ///< on the surface
    };

    Under Find(int x, int y, xViewWidget* view) const;
    /// Protected places take no points, and no path leads from one loose piece of the surface to another.
    bool MayHold(const ml::vec3d& place);
    int FindPiece(const ml::vec3d& place) const;
    void Highlight(int point, bool curve);
    void Remove(int point);
    void MoveTo(const ml::vec3d& place);
    void MoveAll(const ml::vec3d& way);
    void DragFreely(int x, int y, const xViewWidget& view);
    void Merge(const ml::vec3d& place);
    bool IsBeside(const ml::vec3d& place) const;
    void DrawOn(const ml::vec3d& place);
    /// Puts the stroke in place of a part of the curve.
    void Redraw();
    void PullTo(const ml::vec3d& place);
    /// The nearest place on the surface.
    ml::vec3d PutDown(const ml::vec3d& place) const;
    /// Where along the path each control point lies.
    std::vector<std::size_t> PlacesOnPath() const;
    std::size_t NearestOnPath(const ml::vec3d& place) const;
    void ShowPoints();
    /// Lets the user return to what was before.
    void Record();
    void Changed();

    xMeshLabel* const m_surface;
    xUndo* const m_owner;
    State m_state, m_before;
    std::vector<ml::vec3d> m_pulled;  ///< the curve as it was when its point was grabbed
    int m_held = -1;
    std::vector<ml::vec3f> m_path;      ///< as it is shown
    mutable std::vector<int> m_pieces;  ///< for each point of the surface the number of its piece
    Drag m_drag = Drag::None;
    ml::vec3d m_from;  ///< where it began
    int m_active = -1;
    bool m_curveHovered = false, m_enableMerge = false, m_enableGaps = false, m_showPoints = false, m_free = false;
    std::vector<ml::vec3d> m_stroke;
    vtkNew<vtkPolyData> m_balls, m_activeBall, m_tube, m_strokeTube;
    ToolActors m_actors;
};

class xCurveOnSurfaceUndo : public xWidgetUndo {
public:
    xCurveOnSurfaceUndo(xCurveOnSurfaceWidget* curve, xCurveOnSurfaceWidget::State state)
        : m_curve(curve), m_state(std::move(state)) {}
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }

private:
    xCurveOnSurfaceWidget* m_curve;
    xCurveOnSurfaceWidget::State m_state;
};
