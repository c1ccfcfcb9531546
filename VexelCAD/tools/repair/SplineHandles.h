#pragma once

#include <functional>
#include <optional>
#include <set>

#include "VexelCAD/document/observers/xUndoStack.h"
#include "VexelCAD/library/curves/splines/xSplineCurve.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

/// Points in space and a smooth curve through them, as handles of a tool. A drag moves a point, a press on the curve
/// puts one there, and Control takes one out. Those clicked with Shift and Alt go along with whichever is dragged.
/// In place of a smooth curve they can bend a line that is there already.
class SplineHandles : public xToolInput {
public:
    /// `owner` is the tool under which the history keeps the edits; null: whoever listens keeps them.
    SplineHandles(xUndo* owner, bool closed, const xColor& color);

    std::function<void()> Changed;   ///< also while a point is dragged
    std::function<void()> Released;  ///< after an edit, and after undo
    /// Where a dragged point goes instead of following the mouse; nothing: it stays.
    std::function<std::optional<ml::vec3d>(int point, int x, int y, xViewWidget* view)> Place;

    const std::vector<ml::vec3d>& GetPoints() const { return m_curve.points; }
    void SetPoints(std::vector<ml::vec3d> points);
    /// Begins another curve: edits of the one before can't be undone any more.
    void Restart(std::vector<ml::vec3d> points);
    /// Begins with a closed line, which keeps its shape: a point that is dragged bends it as far as the points beside
    /// it.
    void SetLine(std::vector<ml::vec3d> line);
    bool BendsLine() const { return !m_curve.line.empty(); }
    /// As it is bent now, point by point; empty when there is none.
    const std::vector<ml::vec3d>& GetLine() const { return m_curve.line; }
    /// Leads an open curve on to the place, from its nearer end, as an edit of the user.
    void Extend(const ml::vec3d& place);
    /// Takes all points out, as an edit too.
    void Clear();
    /// Points then move within planes of this normal as seen from above, and along it as seen from the side. With Shift
    /// they follow the mouse.
    void SetNormal(const ml::vec3d& normal) { m_normal = normal; }
    void SetRoundEdges(bool round) { SetSpline(round ? SplineCardinal : SplineKochanek); }
    void SetSpline(TSplineInterpolation kind);
    void SetClosed(bool closed);
    /// They are in the space view unless it tells another one.
    void SetViewMode(TViewMode mode);
    /// Evenly spaced. A closed curve doesn't repeat its first point; an open one keeps both ends.
    std::vector<ml::vec3f> Sample(int count) const;
    /// Those that were clicked with Shift and Alt.
    const std::set<int>& GetSelected() const { return m_selected; }
    void Deselect();
    /// The point under the mouse, or -1.
    int PointAt(int x, int y, xViewWidget* view) const { return Find(x, y, view).point; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) override { return EndEdit(); }
    void OnLeave(xViewWidget* view) override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) const { m_actors.OnViewWidgetEvent(view, event); }

private:
    class Undo;
    struct Curve {
        std::vector<ml::vec3d> points;
        std::vector<ml::vec3d> line;  ///< what they bend; empty: a smooth curve leads through them
    };
    struct Under {
        int point = -1, piece = -1;
        ml::vec3d place;  ///< on the curve
    };
    Under Find(int x, int y, xViewWidget* view) const;
    ml::vec3d Follow(const ml::vec3d& from, int x, int y, bool free, xViewWidget* view) const;
    void Highlight(int point, xViewWidget* view);
    /// Where a drag in that view can take a point.
    std::vector<ml::vec3d> Ways(xViewWidget* view) const;
    /// The points that go along with the active one, by the way it has gone.
    void Drag(const ml::vec3d& way);
    void SetCurve(Curve curve);
    bool EndEdit();
    void Update();

    xUndo* const m_owner;
    bool m_closed, m_dragging = false;
    TSplineInterpolation m_kind = SplineKochanek;
    TViewMode m_mode = TViewMode::View3D;
    std::optional<ml::vec3d> m_grabbed;  ///< where the whole curve is held
    Curve m_curve, m_before;
    std::vector<double> m_shares;  ///< of the active point's way, for each point of the line
    std::set<int> m_selected;
    std::optional<ml::vec3d> m_normal;
    std::vector<ml::vec3f> m_line;
    int m_active = -1;
    std::vector<ml::vec3d> m_ways;  ///< of the active point
    vtkNew<vtkPolyData> m_balls, m_activeBall, m_chosen, m_tube, m_sign;
    ToolActors m_actors;
};
