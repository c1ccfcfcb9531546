#pragma once

class vtkPoints;
class xParametricSpline;

/// Directions along curves, of unit length or zero where a curve stands still.
namespace xMeshLibrary {

/// At a control point, found on `samples` places of the spline. It points towards the spline's start. Nothing is
/// written for a spline of fewer than two points.
void TangentAtPoint(xParametricSpline* spline, long long point, float* tangent, long long samples);
void TangentAtPoint(xParametricSpline* spline, long long point, double* tangent, long long samples);
/// At a parameter, between two places `step` before and after. It points towards the spline's start. A parameter
/// outside 0 to 1 counts as 0, a useless step as 0.01.
void GetSplineTangentAtParamCoor(xParametricSpline* spline, double u, double* tangent, double step);

/// The point of a closed curve where it runs most nearly at right angles to the axis; -1 without points.
long long FindTangentInAxisPlane(vtkPoints* curve, const float* axis, float* tangent);
/// For each point of a closed curve its direction in the plane across the axis, and the axis times that direction.
/// Both sets need the size of the curve.
void ComputeTangentsAndNormalsAlongAxis(vtkPoints* curve, vtkPoints* tangents, vtkPoints* normals, const float* axis);

/// Shortens tangents to the distance of the nearer neighbour, so that a Hermite curve doesn't overshoot.
void LimitHermiteTangentsToNeighborSpacing(vtkPoints* points, vtkPoints* tangents);

}  // namespace xMeshLibrary
