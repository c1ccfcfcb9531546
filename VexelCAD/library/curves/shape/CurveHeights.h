#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/ml/rtree.h"

/// The heights of a closed curve over the xy plane, also beside the curve.
class CurveHeights {
public:
    explicit CurveHeights(std::span<const ml::vec3f> curve);
    /// The height where the curve, seen from above, is nearest.
    float At(float x, float y) const;

private:
    std::vector<ml::vec3f> m_curve;
    ml::rtree::segments m_tree;
};
