#pragma once

#include "ai/head/Models.h"
#include "ai/head/TissueMap.h"

/// The nerve canals of the lower jaw, found in a CT.
namespace xNerveSegmentation2 {

/// Ten points each, from the back to the front; a side that wasn't found has none.
struct Nerves {
    ai::Line right, left;
};

/// NoResult if there is no lower jaw, or no canal longer than 15 mm in it.
Result<Nerves> Segmentation(const ai::Ct& ct, const ai::Models& models, Job& job);

}  // namespace xNerveSegmentation2
