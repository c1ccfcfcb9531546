#pragma once

#include "ai/head/Models.h"
#include "ai/head/TissueMap.h"

/// The bone and the teeth of one jaw, found in a CT.
namespace xBoneSegmentation2 {

/// How likely each voxel is bone or tooth of the jaw, from 0 to 255. What doesn't hang together with it has none.
struct JawTissues {
    ai::Grid grid;
    std::vector<std::uint8_t> bone, teeth;

    /// Both as one body.
    std::vector<std::uint8_t> Together() const;
};

/// NoResult if the CT shows no such jaw.
Result<JawTissues> Segmentation(const ai::Ct& ct, const ai::Models& models, ai::Jaw jaw, Job& job);

}  // namespace xBoneSegmentation2
