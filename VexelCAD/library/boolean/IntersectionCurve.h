#pragma once

#include <variant>

#include "foundation/Result.h"

class vtkPlane;
class xPolyData;

/// Where a mesh meets a plane or another mesh, as polylines. A closed one ends with its first point. Without a common
/// line the output is empty; after a failure it is as it was.
namespace xMeshLibrary {

Status IntersectionCurve(xPolyData* mesh, std::variant<float*, double*> origin, std::variant<float*, double*> normal,
                         xPolyData* out);
Status IntersectionCurve(xPolyData* mesh, vtkPlane* plane, xPolyData* out);
/// Neither mesh needs to be closed.
Status IntersectionCurve(xPolyData* first, xPolyData* second, xPolyData* out);

}  // namespace xMeshLibrary
