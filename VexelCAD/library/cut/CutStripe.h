#pragma once

#include <optional>

#include "foundation/Result.h"

class vtkPoints;
class xPolyData;
enum class TComputeDistanceFieldFromPointsMode : int;

namespace xMeshLibrary {

/// Cuts along the line that runs at a distance along the surface from a curve. `first` gets the stripe on both sides of
/// the curve, or with `swap` the rest, and `second`, which may be null, the other part. After a failure both are as
/// they were.
Status CutStripeAsDistanceFromCurve(xPolyData* mesh, vtkPoints* curve, float distance, xPolyData* first,
                                    xPolyData* second, bool swap,
                                    std::optional<TComputeDistanceFieldFromPointsMode> mode = std::nullopt);

}  // namespace xMeshLibrary
