#pragma once

#include <array>
#include <utility>
#include <variant>
#include <vector>

class vtkPoints;

/// Directions in point sets, and their width across a direction. None changes the points.
namespace xMeshLibrary {

/// The axis about which a curve turns, seen from the centre: +z for one that runs counter-clockwise in the xy plane.
/// Stays as it is for fewer than two points.
void PointsMeanAxis(vtkPoints* points, const std::variant<double*, float*>& center,
                    const std::variant<double*, float*>& axis);
/// Appends the three directions in which the points spread most, less and least.
void PointsEigenVectors(vtkPoints* points, std::vector<std::array<float, 3>>& directions);
/// The plane with the least squared distances, through the points' centre. When no point lies within 0.1 of it, it is
/// the xy plane. Needs three points; otherwise nothing is written.
void FitPlane(vtkPoints* points, float* normal, float* origin);
/// The smallest and the largest width of the points across the axis, in steps of half a degree.
std::pair<float, float> GetPointsDiameterRange(vtkPoints* points, const float* axis);

}  // namespace xMeshLibrary
