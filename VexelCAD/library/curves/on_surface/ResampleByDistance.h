#pragma once

class vtkPoints;

namespace xMeshLibrary {

/// Gives a closed curve as many points as another one beside it, so that they correspond: exactly where the two come
/// closest to each other, and evenly between. Both have to run the same way from a common start. Needs ten points on
/// each.
void PointsUnequallyOnDistanceResampled(vtkPoints* reference, vtkPoints* curve);

}  // namespace xMeshLibrary
