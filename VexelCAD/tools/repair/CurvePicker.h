#pragma once

#include <vector>

#include "VexelCAD/library/ml/rtree.h"

class xMeshLabel;
class xViewWidget;

/// Finds which of some curves lies under the mouse.
class CurvePicker {
public:
    using Curve = std::vector<ml::vec3f>;
    struct Hit {
        int curve = -1;
        int segment = 0;  ///< from this point of the curve to the next
        ml::vec3d point;
        explicit operator bool() const { return curve >= 0; }
    };

    /// In the world.
    void SetCurves(const std::vector<Curve>& curves, bool closed);
    /// A curve behind the surface isn't found.
    Hit Pick(int x, int y, xViewWidget* view, const xMeshLabel* surface) const;

private:
    struct Segment {
        int curve, index;
    };
    std::vector<Segment> m_segments;
    ml::rtree::segments m_tree;
};
