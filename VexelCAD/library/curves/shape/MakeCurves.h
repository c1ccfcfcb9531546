#pragma once

#include <vector>

class vtkPoints;
class vtkPolyData;

/// Making and thinning curves. Unusable inputs leave the outputs as they were.
namespace xMeshLibrary {

/// `resolution` points on a circle at the centre's height, counter-clockwise from the +x side. With `addCenter` the
/// centre comes first and the circle ends on the +x side.
void Circle(vtkPoints* points, const float* center, float radius, bool addCenter, int resolution);
/// A mesh of one line through the points, which it shares.
void CurveFromPoints(vtkPoints* points, vtkPolyData* polyData, bool closed);

/// Drops points of a flat closed curve that are nearer to others than the distance, or on a straight piece. `scale` is
/// the number of steps per unit. The curve ends up at z = 0.
void CleanCurve2D(vtkPoints* points, float scale, float distance);
/// The points that keep the curve's shape within the tolerance. When they are more than `most` the tolerance grows, up
/// to a hundred times; then there can still be more.
std::vector<long long> ComputeShapePreservingCurveControlIds(vtkPoints* points, double tolerance, unsigned long most);

}  // namespace xMeshLibrary
