#pragma once

#include "VexelCAD/library/grafts/xMeshPattern.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// How a graft lies on the bone. Lengths in mm.
struct GraftShape {
    float Offset = 0.1f;     ///< between the bone and the graft
    float MaxThickness = 3;  ///< in the middle of an area
    float PerimeterThickness = 2;
    float Smoothness = 3;       ///< iterations; up to 1: none
    bool ProtectBottom = true;  ///< the side on the bone isn't smoothed
};

/// What was marked for a graft, to go on with it later.
struct GraftMarks {
    std::vector<float> SelectedArea;  ///< for points of the bone in the area or near it: the number and the value
    std::vector<ml::vec3f> ContourControlPts;
    std::vector<xMeshPattern::Layout> Pattern;  ///< one, or none
};

/// Grows a body over areas of the bone's surface, which are pieces of it, and takes the holes out. It is closed, keeps
/// off the bone where that is protected, and has no loose splinters; or the failure says why there is none.
Result<xPolyDataPtr> MakeBoneGraft(xPolyData* bone, const std::vector<std::shared_ptr<xPolyData>>& areas,
                                   const GraftShape& shape, const std::vector<GraftHole>& holes,
                                   Job& job = Job::Silent());
