#pragma once

#include "foundation/Result.h"

class xPolyData;

namespace xMeshLibrary {

/// A surface to cut with that follows a closed curve, of which only the points count: a band that reaches `innerOffset`
/// inwards and `outerOffset` outwards, with a lid over the inside unless `withoutCap`, moved by `shift` along the
/// direction. `lowerOuter` lets the outer edge hang down by `outerOffset`. With an `extrusion` its border is drawn that
/// far against the direction. All curves get `samples` points. Fails, with the output as it was, when an offset leaves
/// nothing of the curve.
Status ContourCuttingMesh(xPolyData* contour, xPolyData* output, float shift, float innerOffset, float outerOffset,
                          bool lowerOuter, float extrusion, const float* direction, int samples, bool withoutCap,
                          int offsetSamples);

}  // namespace xMeshLibrary
