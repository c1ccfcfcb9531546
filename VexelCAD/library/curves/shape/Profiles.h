#pragma once

#include <vector>

class vtkPoints;

/// Reshapes points in place. All return false, or nothing, and leave the points when they can't.
namespace xMeshLibrary {

/// The angle of each point about the centre, in x and y.
std::vector<float> ComputeProfileAnglesByCenter(vtkPoints* points);
/// Moves each point to its angle on a circle through the innermost one. Points without an angle in the list keep
/// theirs.
bool ApplyCylindricalProfileByAngles(vtkPoints* points, const std::vector<float>& angles);
/// The same on the largest rounded rectangle that fits inside, turned by `orientation` radians and scaled.
bool ApplyAngularProfileByAngles(vtkPoints* points, const std::vector<float>& angles, float orientation, float scale);

/// Scales along the part of `direction` that lies across the axis: not at all at the points' lower end, by `scale` at
/// the upper end.
bool ApplyDirectionalTaperedScale(vtkPoints* points, const double* origin, const double* axis, const double* direction,
                                  double scale);

}  // namespace xMeshLibrary
