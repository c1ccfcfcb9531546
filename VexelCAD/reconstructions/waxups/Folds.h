#pragma once

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/boolean/UniteOverlaps.h"

/// Where a closed body passes through itself, what lies there twice is united, or it is smoothed. A place that
/// withstands both stays, and the review names it.
inline xPolyDataPtr WithoutFolds(xPolyDataPtr body, Job& job) {
    if (xMeshLibrary::IsSelfIntersecting(body.get(), job) && !UniteOverlaps(body.get(), job))
        xMeshLibrary::SmoothFolds(body.get(), job);
    return body;
}
