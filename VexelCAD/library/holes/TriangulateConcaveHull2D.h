#pragma once

#include <array>
#include <variant>
#include <vector>

class vtkPoints;
class vtkTransform;
class xPolyData;

namespace xConcave {
/// The outline of points in the plane that follows their shape: the convex hull, given by its points in order, bent
/// inward through further points. A smaller `concavity`, from 1 on, bends it more; edges shorter than `lengthThreshold`
/// stay.
std::vector<std::array<double, 2>> concaveman(const std::vector<std::array<double, 2>>& points,
                                              const std::vector<long long>& hull, double concavity,
                                              double lengthThreshold);
}  // namespace xConcave

/// The surface inside that outline. Fewer than three points leave outputs as they were.
namespace xMeshLibrary {

/// In x and y, at z = 0.
void TriangulateConcaveHull2D(vtkPoints* points, xPolyData* mesh, double lengthThreshold, double concavity);

/// The same, widened by `offset`.
void ConcaveHull2D(vtkPoints* points, xPolyData* hull, float offset, double lengthThreshold, double concavity);
/// As seen along a direction; the hull lies across it, at the points' centre.
void ConcaveHull2D(vtkPoints* points, const std::variant<double*, float*>& direction, xPolyData* hull, float offset,
                   double lengthThreshold, double concavity);

/// The outline of a mesh's shadow, widened by `offset`, and the surface in it. They lie across the direction at the
/// middle of the mesh's points; `transform` becomes the way there: the direction is its z axis, and the shadow fits a
/// small box. The shadow is drawn in pixels and smoothed `smoothing` times.
void ConcaveHull2D(xPolyData* mesh, const std::variant<double*, float*>& direction, xPolyData* region,
                   xPolyData* outline, vtkTransform* transform, float offset, double pixelSize, int smoothing);
void ConcaveHull2D(xPolyData* mesh, const std::variant<double*, float*>& direction, xPolyData* region, float offset,
                   double pixelSize, int smoothing);

}  // namespace xMeshLibrary
