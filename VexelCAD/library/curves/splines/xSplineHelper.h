#pragma once

class vtkPoints;
class vtkSpline;

namespace xSplineHelper {

/// Loads a curve into three splines, one for each coordinate. The parameter is the length up to each point, or its
/// number. Of points at the same length the last counts. Fewer than two points change nothing.
void Initialize(vtkSpline* x, vtkSpline* y, vtkSpline* z, vtkPoints* points, bool byLength);

}  // namespace xSplineHelper
