#pragma once

#include <memory>
#include <polyclipping/clipper.hpp>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

/// Curves that run beside closed curves: outside for a positive offset, inside for a negative one.
namespace xMeshLibrary {

/// Replaces the curve by its offset in the plane across the axis, or in the xy plane without one. It lies flat, at the
/// height of the curve's lowest point. `scale` is the number of steps per unit, usually 10,000, and points closer than
/// `cleanDistance` become one. `pathCount`, which may be null, gets the number of curves found; only the first is kept.
/// When nothing is left the curve ends up empty.
/// With another end type than etClosedPolygon the points are a line that gets a band around it.
void CurveOffset(vtkPoints* points, const float* axis, float offset, ClipperLib::JoinType join, float scale,
                 float cleanDistance, int* pathCount, ClipperLib::EndType end);
void CurveOffset(vtkPoints* points, const float* axis, float offset, float scale, float cleanDistance,
                 int* pathCount = nullptr);

/// The offset of a curve that goes up and down along the axis. `result` follows its heights and has as many points;
/// both curves turn alike and start at matching places, for which the points of `curve` may change their order. It
/// stays empty when the offset leaves nothing. `matchPoints` pairs the points by their part of the length. The heights
/// are carried over in `splitCount` + 1 parts and smoothed with `smoothWindow` neighbours.
void CurveOffsetInAxisPlane(vtkPoints* curve, vtkPoints* result, float offset, const float* axis, bool matchPoints,
                            int smoothWindow, int smoothIterations, int splitCount);

using TRings = std::vector<std::unique_ptr<vtkPoints, vtkDeleter<vtkPoints>>>;
/// `count` curves at equal steps up to the offset, each at the height that the curve has nearby. The heights come from
/// a smoothed map with pixels of `spacing`, and are smoothed along each ring with `radius` neighbours. `resample` gives
/// the rings the points that correspond to the curve's. The points of `curve` may change their order.
TRings CurveVolumeOffsetsInAxisPlane(vtkPoints* curve, float offset, const float* axis, int count, bool resample,
                                     int radius, int iterations, float spacing);

}  // namespace xMeshLibrary
