#pragma once

#include <vector>

#include "foundation/Result.h"

class vtkFloatArray;
class xPolyData;

/// Cuts along a level of values that lie on the mesh or beside it. After a failure everything is as it was.
namespace xMeshLibrary {

/// Cuts at `threshold` of the active point scalars, which it turns into their type first: 0.5 is 0 among whole
/// numbers. The output gets what is above, or with `invert` the rest; `complement`, which may be null, the other part.
/// The outputs may be the mesh.
Status ExtractMeshFromActiveScalars(xPolyData* mesh, xPolyData* output, xPolyData* complement, float threshold,
                                    bool withData, bool invert);

/// Makes the border of an area a line of edges of the mesh. The area is where `area`, one value a point, is above 0, or
/// with `labelled` where it is `label`. Its values can be smoothed over the surface first. `area` and `others`, all
/// with names of their own, are filled anew for the points of the changed mesh; with `labelled` exactly the points of
/// the area then have the label in each of them.
Status SplitMeshByAreaScalars(xPolyData* mesh, vtkFloatArray* area, const std::vector<vtkFloatArray*>& others,
                              unsigned char label, long long smoothingSteps, bool labelled);

}  // namespace xMeshLibrary
