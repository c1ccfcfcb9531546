#pragma once

#include "ai/head/Models.h"
#include "ai/head/TissueMap.h"

/// The panoramic curve of a jaw, found in a CT.
namespace xCPRLandmarkLocalization2 {

/// Seven points along the arch, from the patient's right to the left, and one 10 mm beyond each end.
Result<ai::Line> Localization(const ai::Ct& ct, const ai::Models& models, ai::Jaw jaw, Job& job);

}  // namespace xCPRLandmarkLocalization2
