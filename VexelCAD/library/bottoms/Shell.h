#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Of a crown that is hollow, so that it can be lined in the mouth. In mm.
struct ShellShape {
    float thickness = 0.5f;
    /// Between the shell and the inside that the crown had; 0: it still sits on its edge.
    float margin = 0.05f;
    bool operator==(const ShellShape&) const = default;
};

namespace crowns {

/// Hollows a finished crown or bridge out from below. `bottoms` are the insides that it was closed with, as for
/// FinishCrown; pontics, which have none, stay solid. Comes out closed and in one piece.
Result<xPolyDataPtr> MakeShell(xPolyData* crown, const std::vector<xPolyData*>& bottoms, const ml::vec3f& direction,
                               const ShellShape& shape = {}, Job& job = Job::Silent());

}  // namespace crowns
