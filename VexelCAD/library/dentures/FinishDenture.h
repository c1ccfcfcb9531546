#pragma once

#include <map>
#include <optional>

#include "VexelCAD/library/dentures/DentureBase.h"
#include "VexelCAD/library/fit/xMillingTool.h"

namespace dentures {

struct Finished {
    xPolyDataPtr base;                  ///< with the teeth, or with a pocket for each
    std::map<int, xPolyDataPtr> teeth;  ///< those that had to be shortened, by their numbers
};

/// Brings base and teeth together. Teeth end where they would come nearer to the jaw than the base may be thin. With
/// ToothReductionCoping they stay apart, and each comes out of its pocket along its own way. `tool`: mills the pockets,
/// which get room for it at sharp edges. Fails with the tooth that nothing is left of, or that has no place.
Result<Finished> Finish(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const TDentureParams& shape,
                        const std::optional<xMillingTool>& tool = {}, Job& job = Job::Silent());

}  // namespace dentures
