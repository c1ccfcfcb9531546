#pragma once

#include <functional>

#include "VexelCAD/library/abutments/Rings.h"
#include "VexelCAD/tools/base/ToolActors.h"
#include "VexelCAD/views/xToolInput.h"

/// The control rings of an abutment, as curves and points that the user takes hold of.
///
/// A point follows the mouse out of the abutment's axis and along it; with Shift it goes anywhere. With Control its
/// neighbours come along. On a curve, Control takes the whole ring, Control and Shift also those above, and Alt turns
/// these. A click on a curve puts a point there, one on a point with Control takes it out, in all rings.
class RingHandles : public xToolInput {
public:
    RingHandles();

    std::function<void(const abutments::Rings&)> Changed;   ///< while something is dragged
    std::function<void(const abutments::Rings&)> Released;  ///< after an edit
    std::function<void(const QString& why)> Refused;        ///< a point can't be taken out

    /// Only the `count` rings from `first` on are shown and moved. Points come and go in all.
    void SetRings(abutments::Rings rings, const ml::vec3f& axis, std::size_t first, std::size_t count);
    /// Points neither come nor go, and move only one way: along the axis, or out of it.
    enum class Way { Any, Along, Out };
    void SetWay(Way way) { m_way = way; }
    /// For rings that aren't round, as those of bars: out of them is across their line, and not away from their middle.
    void FollowLine() { m_followsLine = true; }

    bool OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    bool OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) override;
    void OnLeave(xViewWidget* view) override;
    double GetCameraDistance(int x, int y, const xViewWidget* view) const override;
    void OnViewWidgetEvent(xView* view, TViewEvent event) const { m_actors.OnViewWidgetEvent(view, event); }

private:
    enum class Takes { Point, Neighbours, Ring, RingsAbove, Turn };
    struct Under {
        int ring = -1;
        int point = -1;     ///< of the ring; -1: its curve
        double along = 0;   ///< on the curve, in control points
        ml::vec3d place{};  ///< there
        bool operator==(const Under& other) const { return ring == other.ring && point == other.point; }
    };

    Under Find(int x, int y, const xViewWidget* view) const;
    void Drag(const ml::vec3d& way, bool free);
    /// Out of a ring as it was before. `along`: in control points.
    ml::vec3d Outwards(std::size_t ring, double along, const ml::vec3d& place) const;
    void Show();

    abutments::Rings m_rings, m_before;
    std::size_t m_first = 0, m_end = 0;
    ml::vec3d m_axis, m_middle;
    Under m_under;
    Takes m_takes = Takes::Point;
    Way m_way = Way::Any;
    bool m_dragging = false, m_moved = false, m_followsLine = false;
    bool m_changed = false;  ///< by the press alone
    ml::vec3d m_start;
    vtkNew<vtkPolyData> m_balls, m_activeBall, m_tubes, m_activeTube;
    ToolActors m_actors{TRenderingLayer::Overlay};
};
