#include "VexelView/positioning/BoneSegmentation.h"

namespace positioning {

Result<BoneAndTeeth> ThresholdSegmentation::Segment(const std::vector<BoneLandmark>&, TActiveJaw, Job&) {
    return Fail(Failure::Kind::NoResult, "No bone was found under the crowns.");
}

}  // namespace positioning
