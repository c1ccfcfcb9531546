#pragma once

class vtkPoints;

/// New points along curves. Missing and empty inputs change nothing.
namespace xMeshLibrary {

/// `count` evenly spaced points from the first to the last. A `closed` curve ends with its first point again.
void SamplePolyLine(vtkPoints* points, int count, vtkPoints* out, bool closed);

/// Gives `target` as many points as `reference` has, at the same parts of its length; in `angular` mode of the angle
/// about an axis of unit length. Without a centre it is that of each curve.
void PointsEquallyResampled(vtkPoints* reference, vtkPoints* target, bool angular = false, const float* axis = nullptr,
                            const float* center = nullptr);
/// The same for closed curves, which may repeat their first point or not.
void PointsClosedEquallyResampled(vtkPoints* reference, vtkPoints* target, bool angular = false,
                                  const float* axis = nullptr, const float* center = nullptr);

/// Smooths only the heights of a closed curve along the axis, `iterations` times with `halfWidth` neighbours on both
/// sides.
void SmoothPointsAlongAxis(vtkPoints* points, const float* axis, int halfWidth, int iterations);
/// The same for all coordinates of an open curve. Points with fewer neighbours on a side stay.
void SmoothPointsOpen(float* points, long long count, int halfWidth, int iterations);
void SmoothPointsOpen(vtkPoints* points, int halfWidth, int iterations);

}  // namespace xMeshLibrary
