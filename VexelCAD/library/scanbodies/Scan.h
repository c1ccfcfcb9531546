#pragma once

#include <unordered_set>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"

/// The part of a scan in which a scan body is looked for.
class ScanBody::Scan {
public:
    Scan(xPolyData& mesh, const ml::vec3d& around, double reach);

    bool IsEmpty() const { return m_points.empty(); }
    /// The mesh's points there, with the normals of the surface.
    const std::vector<Spot>& Points() const { return m_points; }
    ml::rtree::closest_point Closest(const ml::vec3d& place, float reach = ml::rtree::Anywhere) const {
        return m_tree->closest(ml::vec3f(place), reach == ml::rtree::Anywhere ? reach : reach * reach);
    }
    ml::vec3d Normal(int triangle) const;
    /// The surface ends at the triangle, as beside a hole.
    bool IsAtEnd(int triangle) const { return m_ends.count(triangle) > 0; }
    /// A few points near the place, apart from each other.
    std::vector<Spot> Anchors(const ml::vec3d& place) const;

private:
    const std::shared_ptr<const ml::rtree::triangles> m_tree;
    const std::span<const ml::vec3f> m_all;
    const std::span<const ml::triangle_ids> m_triangles;
    std::vector<Spot> m_points;
    std::unordered_set<int> m_ends;
};
