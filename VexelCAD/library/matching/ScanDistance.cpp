/*
 * Measures the unsigned distance from a place to the nearest triangle of a scan. The constructor
 * marks the corners on open edges once, and each query uses these marks to drop a nearest point on
 * the rim.
 */
#include "VexelCAD/library/matching/ScanDistance.h"

#include <cmath>

#include "VexelCAD/library/ml/topology.h"

namespace ml::matching {

ScanDistance::ScanDistance(const Scan& scan, float reach)
    : m_scan(scan), m_reach(reach), m_tree(scan.Points, scan.Triangles), m_isRim(scan.Points.size()) {
    const topology::point_poly_connectivity around(scan.Triangles, int(m_isRim.size()));
    for (const auto& [from, to] : topology::compute_boundary_edges(scan.Triangles, around))
        m_isRim[std::size_t(from)] = m_isRim[std::size_t(to)] = 1;
}

std::optional<float> ScanDistance::To(const vec3f& place) const {
    const auto nearest = m_tree.closest(place, m_reach * m_reach);
    if (!nearest) return std::nullopt;
    const triangle_ids& ids = m_scan.Triangles[std::size_t(nearest.id)];
    const auto rim = [&](std::size_t corner) { return m_isRim[std::size_t(ids[corner])] != 0; };
    using geom::feature;
    // A place past the end of the scan has its nearest point on the rim itself, so a marked
    // corner, or an edge with both ends marked, means no answer.
    const bool beyond =
        (nearest.where == feature::corner_a && rim(0)) || (nearest.where == feature::corner_b && rim(1)) ||
        (nearest.where == feature::corner_c && rim(2)) || (nearest.where == feature::edge_ab && rim(0) && rim(1)) ||
        (nearest.where == feature::edge_bc && rim(1) && rim(2)) ||
        (nearest.where == feature::edge_ca && rim(2) && rim(0));
    return beyond ? std::nullopt : std::optional(std::sqrt(nearest.distance2));
}

}  // namespace ml::matching
