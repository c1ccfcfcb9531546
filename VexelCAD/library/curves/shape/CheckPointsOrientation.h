#pragma once

#include <utility>
#include <vector>

class vtkPoints;
class xPolyData;

/// Makes closed curves agree, so that they can be joined point by point. Only the order of their points changes.
namespace xMeshLibrary {

/// For each curve the point that it starts with now, by its former number, and whether it was reversed.
using TAlignments = std::vector<std::pair<long long, bool>>;

/// Turns all curves the same way about the normal and starts each in the reference direction from the centre. All three
/// may be null: the centre of the first curve, the z axis, and the x axis of the plane.
/// `shift`: move the starts; otherwise they are only reported. `byArea`: judge the turn by the enclosed area, not by
/// most steps. `keepFirst`: reversing leaves the first point where it is.
TAlignments CheckPointsOrientationAndShift(const std::vector<vtkPoints*>& curves, const float* center,
                                           const float* normal, const float* reference, bool counterClockwise,
                                           bool shift, bool byArea, bool keepFirst);
/// The same with the first curve starting where it runs flattest, and the others right across from there.
TAlignments CheckPointsOrientationAndTangentShift(const std::vector<vtkPoints*>& curves, const float* center,
                                                  const float* normal, bool counterClockwise, bool shift, bool byArea,
                                                  bool keepFirst);

/// Gives `target` the points of all meshes, with their normals when every mesh has them. Its cells stay.
void AppendPoints(const std::vector<xPolyData*>& meshes, xPolyData* target);
void AppendPoints(const std::vector<vtkPoints*>& sources, vtkPoints* target);

}  // namespace xMeshLibrary
