#pragma once

#include <optional>
#include <span>

#include "VexelCAD/library/ml/frame.h"
#include "ai/head/TissueMap.h"
#include "ai/scans/LookAtScan.h"

/// Tells scans of one patient apart and lays them as he stands: x to his left, y to his back, z up.
namespace xMandibleMaxillaClassification {

/// Without a jaw where the teeth don't clearly tell. Of two scans, one that is clear tells the other one, too.
std::vector<std::optional<ai::Jaw>> GetTypes(std::span<const ai::ScanSight> scans);

/// What each scan has to be seen from to lie so. Scans that were taken in bite stay in it, and one that stands upright
/// already isn't moved: it may lie on the patient's CT.
std::vector<ml::frame> GetTransforms(std::span<const ai::ScanSight> scans, std::span<const ai::Jaw> jaws);

}  // namespace xMandibleMaxillaClassification
