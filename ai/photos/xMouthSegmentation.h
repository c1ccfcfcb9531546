#pragma once

#include "ai/photos/xFaceDetection.h"

namespace xMouthSegmentation {

/// The inner edge of the lips, closed. NoResult when no teeth show between them.
Result<std::vector<ai::PhotoPoint>> Segmentation(const ai::Photo& photo, const ai::FacePoints& face);

}  // namespace xMouthSegmentation
