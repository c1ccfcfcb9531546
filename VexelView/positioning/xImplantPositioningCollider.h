#pragma once

#include <array>
#include <memory>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/positioning/Geometry.h"

namespace positioning {

/// An implant, or the room that it needs: runs from the middle of one end, `base`, against `axis`, which has unit
/// length.
struct Cylinder {
    double radius = 0, length = 0;
    Vec base, axis;

    Vec End() const { return base - axis * length; }
};

}  // namespace positioning

/// Tells how a cylinder lies to a mesh: whether it touches the surface, how far away it is, or how deep it reaches
/// through. Everything is prepared once; any number of threads may ask. A mesh without triangles touches nothing and
/// is 0 away: callers for whom that isn't right ask IsEmpty().
class xImplantPositioningCollider {
public:
    using Cylinder = positioning::Cylinder;

    xImplantPositioningCollider() = default;
    /// Gives the mesh new normals. May be null.
    explicit xImplantPositioningCollider(xPolyData* mesh);

    bool IsEmpty() const { return !m_triangles; }
    const ml::rtree::triangles& Triangles() const { return *m_triangles; }

    bool IsCollidingWithCylinder(const Cylinder& cylinder) const;

    /// Where a cylinder should be.
    enum class Side { Inside, Outside };
    /// Positive: the way to the surface, for a cylinder on its side. Negative: how far it reaches to the other one.
    double DistanceToCylinder(const Cylinder& cylinder, Side side) const;
    /// For a cylinder that doesn't touch the surface.
    double SignedDistanceToCylinder(const Cylinder& cylinder, Side side) const;
    /// Never negative.
    double ApproxPenetrationDepthToCylinder(const Cylinder& cylinder, Side side) const;

private:
    struct Found {
        double distance2 = 0;
        int sign = 0;  ///< 1: the side that the normals point to; 0: undecided
    };
    int SideOf(const ml::vec3d& point, int nearest) const;
    Found Look(const ml::vec3d& point) const;
    bool HoldsAPoint(const Cylinder& cylinder) const;

    /// Coordinates apart, so that one step looks at many points.
    struct Columns {
        std::vector<float> x, y, z;
    };
    Columns m_columns;
    std::vector<ml::vec3f> m_points, m_pointNormals, m_polyNormals;
    std::shared_ptr<const ml::rtree::triangles> m_triangles;
    std::shared_ptr<const ml::rtree::points> m_tree;
    std::shared_ptr<const ml::topology::point_poly_connectivity> m_around;
};
