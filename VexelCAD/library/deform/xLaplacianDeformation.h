#pragma once

#include <memory>
#include <span>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

class vtkPoints;
class xPolyData;

/// Drags some points of a mesh, its handles, to new places; the free points around them follow and keep the shape of
/// the surface. What is neither doesn't move. The costly part is done once and serves any number of drags. Handles end
/// near their targets, not on them; the heavier the nearer. Free points that no handle holds stay.
class xLaplacianDeformation {
public:
    explicit xLaplacianDeformation(xPolyData* mesh);
    ~xLaplacianDeformation();

    /// The region: the handles first, then the free points; all different. With `rotationScaleInvariant` details turn
    /// with the surface, else they keep their direction. False when the system can't be solved.
    bool InitializeDeformation(std::span<const int> region, std::span<const double> handleWeights,
                               bool rotationScaleInvariant = true);
    /// Moves the points of the region for one target a handle. False, and nothing moved, without a system.
    bool ExecuteDeformation(std::span<const ml::vec3d> handleTargets);
    /// All points of the mesh, as the last drag left them.
    const std::vector<ml::vec3d>& Points() const { return m_points; }

    /// One drag from the start: the first handles go to `targets`, the others stay. No weights means 1 for each. The
    /// output, a mesh of the same triangles, stays as it was without targets or triangles.
    bool LaplacianMeshDeformation(xPolyData* output, const std::vector<int>& handleIds, const std::vector<int>& freeIds,
                                  const std::vector<double>& handleWeights, int movingHandleCount, vtkPoints* targets);
    /// Lifts the first rings around a point by 1 along z, over free rings and held ones further out.
    bool LaplacianMeshDeformation(xPolyData* output, int seed, int movingRings, int freeRings, int anchorRings);
    /// Moves a part of the mesh along its smoothed normals, which the mesh keeps. `region` is an open patch on it. The
    /// offset fades out over `transition`; `boundaryProtection` holds the points on the mesh's border.
    bool LaplacianMeshOffset(xPolyData* output, xPolyData* region, float offset, float transition,
                             bool boundaryProtection);

    /// Adds the points in rings around `seed` to the lists: moving handles, free points, held handles.
    void SelectHandles(int seed, int movingRings, int freeRings, int anchorRings, std::vector<int>& handleIds,
                       std::vector<int>& freeIds, int& movingHandleCount) const;

private:
    struct system;

    void PrepareInputMesh();
    void PrepareOutputMesh(xPolyData* output) const;
    bool Deform(xPolyData* output, const std::vector<int>& handles, const std::vector<int>& free,
                std::span<const double> weights, std::span<const ml::vec3d> movingTargets);

    xPolyData* m_mesh;
    std::vector<ml::vec3d> m_points;
    std::unique_ptr<system> m_system;
};
