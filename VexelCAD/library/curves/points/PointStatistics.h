#pragma once

class vtkPoints;

/// Centres, sizes and lengths of point sets and curves. PointsCenter is in mesh/MeshMeasures.h.
namespace xMeshLibrary {

/// The box around the points as six bounds, and its middle. Returns half its diagonal; 0 without points, and the
/// outputs stay.
double PointsBoundsAndCenter(vtkPoints* points, double* center, double* bounds);
/// The mean of the points and their mean distance from it in x and y; `smallest`, which may be null, gets the smallest
/// one. False without points, with zeros.
bool PointsCenterAndRadii(vtkPoints* points, float* center, float& mean, float* smallest);
/// The mean, or the `largest`, distance from the centre; 0 for fewer than three points.
float PointsRadiiByCenter(vtkPoints* points, bool largest);

/// The length of the curve through the points; `closed` adds the way back from the last to the first.
float LoopLength(vtkPoints* points, bool closed);

/// The mean distance between points with the same number; 0 for sets of different size.
float MeanDistanceBetweenEquallyResampledPoints(vtkPoints* a, vtkPoints* b);
/// The mean distance from the points of `queries` to the nearest one of `reference`.
float MeanDistanceBetweenPoints(vtkPoints* reference, vtkPoints* queries);

}  // namespace xMeshLibrary
