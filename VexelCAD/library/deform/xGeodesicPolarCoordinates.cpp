/*
 * Spreads a front over a placed copy of the mesh's points, starting from a seed, and turns what it
 * reached into three lists with matching places. The copy is made once, so later changes to the
 * mesh's points don't show in a selection.
 */
#include "VexelCAD/library/deform/xGeodesicPolarCoordinates.h"

#include <algorithm>

#include "VexelCAD/library/mesh/TransformPoints.h"
#include "VexelCAD/library/mesh/xPolyData.h"

namespace {

std::vector<ml::vec3f> Placed(std::span<const ml::vec3f> points, vtkTransform* transform) {
    std::vector<ml::vec3f> placed(points.begin(), points.end());
    if (transform && !placed.empty())
        xMeshLibrary::TransformPoints(placed[0].data(), static_cast<long long>(placed.size()), transform, false);
    return placed;
}

}  // namespace

// The front is built from the members before it, so they must stay declared ahead of it.
xGeodesicPolarCoordinates::xGeodesicPolarCoordinates(xPolyData* mesh, vtkTransform* transform)
    : m_around(mesh->point_poly_connectivity()),
      m_points(Placed(mesh->Points(), transform)),
      m_triangles(mesh->Triangles()),
      m_front(m_points, m_triangles, *m_around) {}

void xGeodesicPolarCoordinates::SelectVerticesInsideRadius(long long seed, float radius) {
    selectedIds.clear();
    selectedDistances.clear();
    selectedAngles.clear();
    // Written as a negation so that a NaN radius selects nothing too.
    if (!(radius >= 0x1p-23f) || m_triangles.empty() || seed < 0 || seed >= static_cast<long long>(m_points.size()))
        return;
    ml::vec3f normal;
    // Each cross product is twice as long as its triangle's area, so large triangles count for
    // more in the normal.
    for (const int t : (*m_around)[static_cast<int>(seed)]) {
        const auto [a, b, c] = m_triangles[t];
        normal += ml::cross(m_points[b] - m_points[a], m_points[c] - m_points[a]);
    }
    m_front.run_polar(static_cast<int>(seed), ml::vec3d(normal), radius);
    for (const int id : m_front.reached())
        if (m_front.distance(id) <= radius) selectedIds.push_back(id);
    // Sorted before distances and angles are read, which keeps the three lists in step.
    std::sort(selectedIds.begin(), selectedIds.end());
    for (const long long id : selectedIds) {
        selectedDistances.push_back(static_cast<float>(m_front.distance(static_cast<int>(id))));
        selectedAngles.push_back(static_cast<float>(m_front.angle(static_cast<int>(id))));
    }
}
