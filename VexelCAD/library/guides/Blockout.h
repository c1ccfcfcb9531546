#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/fit/xMillingTool.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// How undercuts are filled. Lengths in mm.
struct BlockoutShape {
    /// A tool that mills the guide's inside, which needs room at sharp edges. Its axis follows from the direction.
    std::optional<xMillingTool> Tool = {};
    int ToolSmoothness = 0;  ///< iterations on what the tool changed
    float Offset = 0.1f;     ///< between the surface and the result
    float Retention = 0.1f;  ///< undercuts up to this depth stay, so that a guide clicks in place
    double Angle = 0;        ///< by which the fillings widen downwards, in radians
    float SmoothDiameter = 1;
    int Repair = 0;                          ///< iterations that even out the scan first
    float CustomOffset = 0.1f;               ///< in place of the offset
    std::vector<ml::vec3f> CustomArea = {};  ///< around these places, not farther apart than points of the scan
    float Spacing = 0.2f;                    ///< between the samples
};

/// The surface of a scan without its undercuts, so that a rigid part made on it can be lifted off along `direction`,
/// which leads away from the jaw. The result is closed.
Result<xPolyDataPtr> BlockOutUndercuts(xPolyData* scan, const ml::vec3d& direction, const BlockoutShape& shape,
                                       Job& job = Job::Silent());

/// An open scan with walls along the axis, to `depth` beyond its deepest place. Else it would end close behind the
/// vault of a palate, where a tool that comes from there has all the room it needs. Null for a closed one.
xPolyDataPtr AddWalls(xPolyData* scan, const ml::vec3d& axis, double depth);
