#pragma once

#include <vector>

class vtkPolyData;

/// Flattens an open patch: the output has the same triangles, and its points lie in the plane z = 0. The output stays
/// as it was, and false comes back, for a patch without a boundary.
namespace xLibiglLibrary {

/// The longest boundary becomes a circle of radius 5 about the origin, and the rest spreads evenly inside.
bool HARMParametrization(vtkPolyData* patch, vtkPolyData* output);
/// Keeps angles. Two points of the boundary, across from each other, are 5 apart.
bool LSCMParametrization(vtkPolyData* patch, vtkPolyData* output);
/// Keeps shapes and sizes, drawn 20 times as large.
bool ARAPParametrization(vtkPolyData* patch, vtkPolyData* output);

/// Keeps shapes and sizes without turning a triangle over; improves step by step. The larger the patch, the smaller its
/// scale: an area of 225 comes out.
bool SLIMParametrization(vtkPolyData* patch, int iterations, vtkPolyData* output);
/// The same at a fifth of its size, and without parts that overlap.
bool SCAFParametrization(vtkPolyData* patch, int iterations, vtkPolyData* output);

/// The points nearest to a grid with steps of `step`, laid over the disc that the first of them makes; a point can be
/// there more than once.
std::vector<long long> MeshSamplingViaParametrization(vtkPolyData* patch, float step);

}  // namespace xLibiglLibrary
