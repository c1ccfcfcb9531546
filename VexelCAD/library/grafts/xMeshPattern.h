#pragma once

#include "VexelCAD/library/deform/FlatPatch.h"

/// A hole through a graft.
struct GraftHole {
    std::vector<ml::vec3f> outline;  ///< flat, across the way out
    ml::vec3f middle, out;
};

/// A regular pattern of holes on a piece of surface.
class xMeshPattern {
public:
    enum class PatternType : int { Circle = 0, Square = 1 };
    /// How it lies there. Lengths in mm.
    struct Layout {
        PatternType type = PatternType::Circle;
        float shapeSize = 1;         ///< the radius of the holes, or half their side
        float boundaryDistance = 1;  ///< so far along the border there are none
        float turn = 0;
        FlatPatch::Flat shift{};
        bool operator==(const Layout&) const = default;
    };

    explicit xMeshPattern(std::shared_ptr<const FlatPatch> patch) : m_patch(std::move(patch)) {}

    const FlatPatch& GetPatch() const { return *m_patch; }
    /// Only whole ones.
    std::vector<GraftHole> GetHoles(const Layout& layout) const;

private:
    std::shared_ptr<const FlatPatch> m_patch;
};

/// What the holes take away, from `bottom` to `top` along their ways out: closed, and null without holes.
xPolyDataPtr MakeHoleBodies(const std::vector<GraftHole>& holes, float bottom, float top);
