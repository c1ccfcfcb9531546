#pragma once

#include <unordered_set>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/scanbodies/ScanBody.h"

/// The part of a scan in which a scan body is looked for.
class ScanBody::Scan {
public:
    /// `isPiece`: it shows nothing but the scan body.
    Scan(xPolyData& mesh, const ml::vec3d& around, double reach, bool isPiece = false);

    const bool IsPiece;
    bool IsEmpty() const { return m_points.empty(); }
    /// The mesh's points there, with the normals of the surface.
    const std::vector<Spot>& Points() const { return m_points; }
    ml::rtree::closest_point Closest(const ml::vec3d& place, float reach = ml::rtree::Anywhere) const {
        return m_tree->closest(ml::vec3f(place), reach == ml::rtree::Anywhere ? reach : reach * reach);
    }
    ml::vec3d Normal(int triangle) const;
    /// Of its longest side.
    float LengthOf(int triangle) const;
    /// The surface ends at the triangle, as beside a hole.
    bool IsAtEnd(int triangle) const;
    /// How the surface faces around the place, without its edges.
    ml::vec3d SmoothNormal(const ml::vec3d& place) const { return ScanBody::SmoothNormal(m_points, place); }
    /// A few points near the place, apart from each other.
    std::vector<Spot> Anchors(const ml::vec3d& place) const;

private:
    const std::shared_ptr<const ml::rtree::triangles> m_tree;
    const std::span<const ml::vec3f> m_all;
    const std::span<const ml::triangle_ids> m_triangles;
    std::vector<Spot> m_points;
    std::unordered_set<int> m_ends;  ///< points on its rim
};
