#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/library/deform/surface_front.h"

class vtkTransform;
class xPolyData;

/// Finds the points of a mesh near one of its points, for brushes: a query costs what it selects, not what the mesh
/// holds. The mesh may not change meanwhile. Not for two threads at once.
class xGeodesicPolarCoordinates {
public:
    /// `transform`, which may be null, places the mesh where distances are measured.
    explicit xGeodesicPolarCoordinates(xPolyData* mesh, vtkTransform* transform = nullptr);

    /// Selects every point at most `radius` away along the surface; none for a radius of 0 or a seed out of range.
    void SelectVerticesInsideRadius(long long seed, float radius);

    // The last selection, ascending by id. Angles run counter-clockwise about the seed's normal, from -pi to pi.
    std::vector<long long> selectedIds;
    std::vector<float> selectedDistances;
    std::vector<float> selectedAngles;

private:
    std::shared_ptr<const ml::topology::point_poly_connectivity> m_around;
    std::vector<ml::vec3f> m_points;
    std::span<const ml::triangle_ids> m_triangles;
    ml::geod::surface_front m_front;
};
