#pragma once

#include <optional>
#include <variant>
#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"

class vtkTransform;

/// Picks curves out of line meshes, whose lines are the curves. What is written holds points and lines only. Missing
/// and empty inputs leave outputs as they were.
namespace xMeshLibrary {

using TCurves = std::vector<xPolyDataPtr>;

/// One curve with its own points. `output` may be `lines`.
void ExtractCurve(xPolyData* lines, int curve, xPolyData* output);
/// Appends a mesh for each curve, in their order; an empty one for a curve without points.
void ExtractCurves(xPolyData* lines, TCurves& curves);
/// All curves but one.
void RemoveCurve(xPolyData* lines, int curve, xPolyData* output);

/// Keeps only the curve nearest to the points, or with `farthest` the one farthest from them, and returns its mean
/// distance. A single curve stays, and nothing is returned. At most `samples` of the points are looked at.
std::optional<float> ExtractClosestCurve(xPolyData* lines, vtkPoints* points, bool farthest, long long samples);
void ExtractClosestCurve(xPolyData* lines, const float* point, bool farthest);
/// Removes the nearest or farthest curve while more than `remaining` curves are there.
void RemoveClosestCurve(xPolyData* lines, vtkPoints* points, int remaining, bool farthest, long long samples);

/// Keeps only the longest curve, or with `shortest` the shortest. `rest`, which may be null, gets the others.
void ExtractLongestCurve(xPolyData* lines, bool shortest, xPolyData* rest = nullptr);
void RemoveLongestCurve(xPolyData* lines, bool shortest);
/// Drops curves shorter than the minimum, not counting the closing piece.
void FilterShortCurves(TCurves& curves, float minimum);
void FilterShortCurves(xPolyData* lines, float minimum);

/// Keeps only the curve that reaches lowest, or with `highest` highest, in the frame that the transform maps from.
void ExtractMinZCurve(xPolyData* lines, vtkTransform* transform, bool highest);
/// Keeps only the curve that reaches farthest along the axis, or with `opposite` against it.
void ExtractMaxCurveAlongAxis(xPolyData* lines, const float* axis, bool opposite);

}  // namespace xMeshLibrary
