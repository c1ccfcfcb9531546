#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

namespace ai {
struct ScanWork;
}
struct ReconstructionWay;

/// The teeth of a scanned jaw that such a design is for: prepared ones, those on implants and what a bridge between
/// them replaces, or without any of these the missing ones. Inlays are for hollow teeth, and what separates teeth is
/// for all that stand there.
std::map<int, Tooth> TeethFor(const ReconstructionWay& way, const ai::ScanWork& work, const std::vector<int>& standing);
/// The same for a jaw that has lost all of them.
std::map<int, Tooth> TeethForToothless(const ReconstructionWay& way, bool isUpper);
Result<std::map<int, Tooth>> FindTeethFor(const ReconstructionWay& way, xPolyData& scan, bool isUpper, Job& job);
