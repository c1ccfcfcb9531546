#pragma once

#include <memory>
#include <vector>

#include "VexelView/core/Coordinates.h"
#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/ViewSprite.h"

class TCurve3D;
class xViewWidgetBase;

/// The handles of a curve's points in one view, always as large on the screen. Slices show those near their plane,
/// with arrows where the curve turns its other side to the front.
class CurveMarks {
public:
    /// Across, in pixels of the design. Within half of it the mouse is on a point.
    static constexpr double PointSize = 15;

    explicit CurveMarks(xViewWidgetBase& view);
    /// Whether a point lies on the view's slice or close to it.
    static bool Shows(const VolumePoint& point, const xViewWidgetBase& view);

    /// `hot`: the point under the mouse, or -1.
    void Update(const TCurve3D& curve, int hot);

private:
    struct Mark {
        explicit Mark(xViewWidgetBase& view) : Sprite(view) {}
        ViewSprite Sprite;
        int Look = -1;  // -1: no picture yet, 1: under the mouse
    };
    void DrawArrows(const TCurve3D& curve);
    /// Covers the half of a panorama that a nerve can't lie in.
    void DrawShade(const TCurve3D& nerve);

    xViewWidgetBase& m_view;
    std::vector<std::unique_ptr<Mark>> m_points;
    ViewDrawing m_shapes;
};
