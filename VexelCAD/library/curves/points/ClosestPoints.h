#pragma once

#include <utility>
#include <variant>
#include <vector>

#include "VexelCAD/library/ml/buffer.h"
#include "VexelCAD/library/ml/rtree.h"

class vtkPoints;

/// Picks one point, or one pair, by a score. Of equally good points the one with the lowest id wins; -1 when there is
/// none. Nothing here changes the points.
namespace xMeshLibrary {

/// `distance` stays when there is no point.
long long FindClosestPoint(vtkPoints* points, const float* position, float& distance);
long long FindClosestPoint(vtkPoints* points, const double* position, double& distance);
long long FindClosestPoint(vtkPoints* points, const float* position);
long long FindClosestPoint(vtkPoints* points, const double* position);
/// The point that is near the line and near its origin at once. With the unit normal of a plane through the origin,
/// seen along that normal.
long long FindClosestPointOnLine(vtkPoints* points, const float* origin, const float* direction,
                                 const float* planeNormal = nullptr);
long long FindClosestPointOnLineSegment(vtkPoints* points, const float* a, const float* b);

/// The point farthest along the axis from the points' centre, or with `reverse` against it. `weights`, one for each
/// point, multiply that offset.
void MaxPointAlongAxis(vtkPoints* points, const float* axis, float* point, bool reverse,
                       const float* weights = nullptr);

std::pair<long long, long long> FindClosestPairBetweenPoints(vtkPoints* a, vtkPoints* b);
/// For sets whose points correspond by number: the pair of numbers whose points lie far apart in both sets. Squared
/// distances not above the threshold don't count.
std::pair<long long, long long> FarthestCorrespondingPointPair(vtkPoints* a, vtkPoints* b, double threshold);

/// Replaces `points` by those nearest to each point of `reference`, searched forwards only: for two curves that run
/// alike.
void ClosestPoints(vtkPoints* reference, vtkPoints* points);

/// Adds the ids of the tree's points within six bounds to `ids`, which end up ascending, each once, and below the
/// limit. False when there is nothing to search.
bool CollectPointTreeIdsInBounds(const ml::rtree::points& tree, const float* bounds, long long idLimit,
                                 ml::buffer<int>& ids);

}  // namespace xMeshLibrary
