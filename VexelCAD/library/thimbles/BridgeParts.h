#pragma once

#include <vector>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Bridges of which only thimbles stay, each with a crown of its own. Everything lies in the patient.
namespace thimbles {

struct BridgeTooth {
    int tooth;            ///< that failures name
    xPolyData* outside;   ///< down to the edge of its seat; that of a pontic is closed
    xPolyData* seat;      ///< what it sits on; null for a pontic
    ml::vec3f direction;  ///< out of the gum
};

/// Where a tooth of a bridge goes on into the next one.
struct Side {
    ml::vec3d at, way;  ///< the middle of the joint, and out of the tooth
    double width = 0;   ///< half of the joint's
};

struct BridgePart {
    xPolyDataPtr crown;           ///< closed, and free of its neighbours
    std::vector<ml::vec3f> neck;  ///< from there down the bridge stays as it is
    std::vector<Side> sides;
};

/// The crowns of a bridge that could stand alone, in the order of the row. Their necks run above the seats, and where
/// two are joined so high that `joint` mm2 stay between them, or most of what there is.
Result<std::vector<BridgePart>> PartBridge(const std::vector<BridgeTooth>& row, double joint, Job& job = Job::Silent());

/// What such a crown takes of its bridge, as a closed body: all around and above the thimble, whose border is the neck.
xPolyDataPtr RoomOver(xPolyData* thimble, const BridgePart& part, const ml::vec3f& direction);

}  // namespace thimbles
