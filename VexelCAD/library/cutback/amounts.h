#pragma once

#include "VexelCAD/library/bottoms/sheet.h"
#include "VexelCAD/library/cutback/CutBack.h"

namespace crowns {

/// How much is taken away at the places of a crown's outside.
class amounts {
public:
    /// The crown may get more points later, at which nothing is taken away.
    amounts(xPolyData* outside, const loop& border, const TCrownShrinkParams& params, const ShrinkAreas& areas);

    float Most() const { return std::max(m_cut, m_custom ? m_own : 0.f); }
    /// At a place on the triangle.
    float At(const sheet& outside, const ml::triangle_ids& triangle, const ml::vec3f& place) const;

private:
    /// How far a place is from what counts, along the surface.
    struct ways {
        float border, keep, custom;
    };
    float Amount(const ways& from) const;

    float m_cut, m_own;
    bool m_keep, m_custom;
    std::vector<ways> m_ways;  // of points
};

}  // namespace crowns
