#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/ml/topology.h"

class vtkFloatArray;
class vtkIdList;
class vtkTransform;
class xPolyData;

/// Ways to find distances along a surface. The first two share one method today; fast marching ignores the transform.
enum class TComputeDistanceFieldFromPointsMode : int {
    FastMarching = 0,
    EuclideanApproximation = 1,  ///< the usual one
    VirtualSource = 2,           ///< by all threads at once, and less exact
};

namespace xMeshLibrary {

/// For each point of a mesh the distance along its surface from the nearest seed, which is a point id, and at most
/// `cap`; points that no way leads to have `cap`. The transform, which may be null, scales the distances. Without
/// triangles or seeds the output stays as it was.
void ComputeDistanceFieldFromPoints(xPolyData* mesh, vtkIdList* seeds, vtkFloatArray* out, float cap,
                                    vtkTransform* transform = nullptr,
                                    std::optional<TComputeDistanceFieldFromPointsMode> mode = std::nullopt);
void ComputeDistanceFieldFromPoints(xPolyData* mesh, vtkIdList* seeds, std::vector<float>& out, float cap,
                                    vtkTransform* transform = nullptr,
                                    std::optional<TComputeDistanceFieldFromPointsMode> mode = std::nullopt);
void ComputeDistanceFieldFromPoints(xPolyData* mesh, const std::vector<long long>& seeds, vtkFloatArray* out, float cap,
                                    vtkTransform* transform = nullptr,
                                    std::optional<TComputeDistanceFieldFromPointsMode> mode = std::nullopt);
void ComputeDistanceFieldFromPoints(xPolyData* mesh, const std::vector<long long>& seeds, std::vector<float>& out,
                                    float cap, vtkTransform* transform = nullptr,
                                    std::optional<TComputeDistanceFieldFromPointsMode> mode = std::nullopt);

/// The same with a value of one's own for what lies beyond the limit, and a table of the triangles around each point.
void ComputeDistanceFieldFromPoints(xPolyData* mesh, const ml::topology::point_poly_connectivity& around,
                                    const std::vector<long long>& seeds, std::vector<float>& out, float limit,
                                    float beyond, vtkTransform* transform = nullptr);
void ComputeDistanceFieldFromPoints(xPolyData* mesh, const ml::topology::point_poly_connectivity& around,
                                    vtkIdList* seeds, std::vector<float>& out, float limit, float beyond,
                                    vtkTransform* transform = nullptr);

}  // namespace xMeshLibrary
