#pragma once

#include <vtkNew.h>
#include <vtkPolyData.h>

#include <array>
#include <functional>
#include <optional>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/tools/base/ToolLabels.h"
#include "VexelCAD/views/xToolInput.h"

/// Numbered points on two objects; those of one number belong together. A click on an object adds one, a drag moves it,
/// Control and a click remove it. Each object may have a view of its own. A part for tools.
class PointPairs : public xToolInput {
public:
    enum Side { Left, Right, Sides };

    /// `owner` is the tool under which the history keeps the edits. `radius`: of the balls that show the points, in mm.
    explicit PointPairs(xUndo* owner, double radius = 0.5) : m_owner(owner), m_radius(radius) {}
    /// The points on the ones before go.
    void SetObjects(xMeshLabel* left, xMeshLabel* right);

    std::function<void()> Changed;
    /// In the object's frame.
    const std::vector<ml::vec3f>& Get(Side side) const { return m_points[side]; }
    /// That have both sides.
    std::size_t Count() const { return std::min(m_points[Left].size(), m_points[Right].size()); }
    void RemoveLast(Side side);
    void Clear();
    /// Also after an object was moved.
    void Show();
    void SetVisibility(bool visible);
    /// Shows how much around each point counts, in mm.
    void SetReach(double radius);

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int, int, TModifierKeys, xViewWidget*) override { return std::exchange(m_dragging, false); }
    void OnViewWidgetEvent(xView* view, TViewEvent event);

private:
    using Points = std::array<std::vector<ml::vec3f>, Sides>;
    struct Place {
        int side = -1;
        std::size_t number = 0;
    };
    /// Null once it is gone.
    xMeshLabel* Object(int side) const { return m_alive[side] && *m_alive[side] ? m_objects[side] : nullptr; }
    /// Whether that view shows the object.
    bool IsIn(int side, const xViewWidget& view) const;
    Place Find(int x, int y, const xViewWidget* view) const;
    ml::vec3d InWorld(int side, const ml::vec3f& own) const;
    void Record();

    xUndo* const m_owner;
    const double m_radius;
    double m_reach = 0;
    std::array<xMeshLabel*, Sides> m_objects{};
    std::array<std::optional<qv::is_live_t>, Sides> m_alive;
    Points m_points;
    Place m_held;
    bool m_dragging = false, m_visible = true;
    struct Marks {
        Marks();
        vtkNew<vtkPolyData> balls, around;
        ToolActors actors;
        ToolLabels labels;
    };
    std::array<Marks, Sides> m_marks;
};
