#pragma once

#include <vtkPoints.h>
#include <vtkSmartPointer.h>

#include <vector>

class xPolyData;

/// The rims along which crowns and roots are joined: closed curves that don't repeat their first point.
namespace crowns {

/// The longest border of a mesh; no points when it is closed.
vtkSmartPointer<vtkPoints> LongestRim(xPolyData* mesh);

/// Gives two closed curves that run side by side the same number of points, so that those with the same number lie next
/// to each other. Both have to start side by side. False, and nothing changed, when they don't follow each other.
bool PairRims(vtkPoints* a, vtkPoints* b);

}  // namespace crowns
