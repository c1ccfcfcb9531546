#pragma once

#include <limits>
#include <span>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"

class vtkMatrix4x4;

/// How a mesh that moves meets one that stands still. Neither is copied or changed: the matrix, of a rigid or scaled
/// placement, leads from the moved mesh into the standing one. Fast enough to follow a drag.
namespace xMeshLibrary {

/// Whether an edge of one mesh passes through a triangle of the other. A body wholly inside the other doesn't count.
bool AreColliding(xPolyData* moved, vtkMatrix4x4* place, xPolyData* standing);
/// How many pairs of triangles pass through each other: the smaller, the better a placement fits. Not all of them after
/// a cancel.
long long CountIntersectingPolygonPairs(xPolyData* moved, vtkMatrix4x4* place, xPolyData* standing,
                                        Job& job = Job::Silent());

/// Distances to one mesh, prepared for many placements of others.
class xMeshContacts {
public:
    static constexpr float Far = std::numeric_limits<float>::max();

    explicit xMeshContacts(xPolyData* standing);

    /// For each point of `moved` its distance in the standing mesh's millimetres, negative behind its surface, or Far
    /// beyond `reach`. `deep`: what lies within the standing mesh has its distance however deep that is, and what lies
    /// beside an open one has none.
    std::vector<float> Measure(xPolyData* moved, vtkMatrix4x4* place, float reach, bool deep = false) const;

private:
    ml::vec3f Normal(int triangle) const;
    float Signed(const ml::vec3f& point, const ml::rtree::closest_point& nearest) const;
    bool IsBorder(const ml::rtree::closest_point& nearest) const;
    bool IsBehind(const ml::vec3f& point, const ml::vec3f& nearest) const;
    /// Where the surface was last looked for, and how far away it is.
    struct Known {
        ml::vec3f point;
        float distance = Far;
        bool front = false;
    };
    float Deep(const ml::vec3f& point, Known& last) const;

    std::shared_ptr<const ml::rtree::triangles> m_tree;
    std::vector<ml::vec3f> m_points;
    std::vector<ml::triangle_ids> m_triangles;
    ml::topology::polygon_half_edges m_across;
    std::vector<ml::vec3f> m_normals;     // of points
    std::vector<unsigned char> m_border;  // points on it
    std::vector<unsigned char> m_folded;  // points around which noise may have turned triangles over
};

}  // namespace xMeshLibrary
