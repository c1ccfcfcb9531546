#pragma once

#include <utility>
#include <vector>

class vtkPoints;
class xPolyData;

/// Lengths of a line mesh's curves, and how far they are from points and surfaces. Lists get one entry for each curve:
/// its number and the value. The largest float stands for no distance. Where a number of samples is asked for, it is
/// the most points of the set that are looked at, spread evenly.
namespace xMeshLibrary {

using TCurveValues = std::vector<std::pair<int, float>>;

/// With the closing piece of closed curves.
void ExtractCurveDistances(xPolyData* lines, TCurveValues& lengths);
/// From the point to the nearest point of each curve.
void ExtractCurveToPointDistances(xPolyData* lines, const float* point, TCurveValues& distances);
/// The mean distance from the set's points to the nearest points of a curve.
float ExtractCurveToPointsDistance(vtkPoints* curve, vtkPoints* points, long long samples);
void ExtractCurveToPointsDistances(xPolyData* lines, vtkPoints* points, TCurveValues& distances, long long samples);

/// Mean and standard deviation of the distances from the curve's points to a surface.
std::pair<float, float> ExtractCurveToMeshDistanceStatistic(vtkPoints* curve, xPolyData* mesh);
float ExtractCurveToMeshDistance(vtkPoints* curve, xPolyData* mesh);
/// The same for distances from a set's points to a curve, taken as closed when it has three points or more.
std::pair<float, float> ExtractCurveToPointsStatistic(vtkPoints* curve, vtkPoints* points, long long samples);

}  // namespace xMeshLibrary
