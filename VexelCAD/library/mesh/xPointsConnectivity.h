#pragma once

#include <memory>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

class xPolyData;

/// For each point of a mesh its neighbours, up to a number of steps away: the nearer ones first.
class xPointsConnectivity {
public:
    void Reserve(xPolyData* mesh);
    /// Needs Reserve for the same mesh. Depth 0 acts as 1.
    void BuildConnectivity(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, unsigned depth);
    /// Both in one.
    void BuildLinks(xPolyData* mesh, unsigned depth);
    const std::vector<long long>& GetNeighbors(long long id) const { return m_neighbours[id]; }
    long long Size() const { return static_cast<long long>(m_neighbours.size()); }

private:
    std::vector<std::vector<long long>> m_neighbours;
};

/// The same for triangles, which are neighbours when they share a point.
class xFacesConnectivity {
public:
    void Reserve(xPolyData* mesh);
    void BuildConnectivity(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, unsigned depth);
    void BuildLinks(xPolyData* mesh, unsigned depth);
    const std::vector<long long>& GetNeighbors(long long id) const { return m_neighbours[id]; }
    long long Size() const { return static_cast<long long>(m_neighbours.size()); }

private:
    std::vector<std::vector<long long>> m_neighbours;
};

/// The tables of one mesh that an operation reads many times. They don't follow changes of the mesh.
class xMeshConnectivities {
public:
    xMeshConnectivities(xPolyData* mesh, bool points, bool faces, int depth);

    const ml::topology::point_poly_connectivity& GetPointFacesConnectivity() const { return *m_pointFaces; }
    /// Empty unless asked for.
    const xPointsConnectivity& GetPointsConnectivity() const { return m_points; }
    const xFacesConnectivity& GetFacesConnectivity() const { return m_faces; }

private:
    std::shared_ptr<const ml::topology::point_poly_connectivity> m_pointFaces;
    xPointsConnectivity m_points;
    xFacesConnectivity m_faces;
};
