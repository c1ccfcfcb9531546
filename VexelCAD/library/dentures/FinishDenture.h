#pragma once

#include <map>
#include <optional>

#include "VexelCAD/library/dentures/DentureBase.h"
#include "VexelCAD/library/fit/xMillingTool.h"

namespace dentures {

/// Teeth that would come nearer to the jaw than the base may be thin end there. The shortened ones, by their numbers.
/// Fails with the tooth that nothing is left of. The jaw may be null: then none is shortened.
Result<std::map<int, xPolyDataPtr>> ShortenTeeth(std::span<const Tooth> teeth, xPolyData* jaw,
                                                 const TDentureParams& shape, Job& job = Job::Silent());

struct Finished {
    xPolyDataPtr base;                  ///< with the teeth, or with a pocket for each
    std::map<int, xPolyDataPtr> teeth;  ///< those that had to be shortened, by their numbers
};

/// Shortens the teeth where they need it, and brings them together with the base. With ToothReductionCoping each
/// comes out of a pocket along its own way; with ToothHeelsOffset, too, they stay whole, and the base goes around them,
/// also into the jaw. `tool`: mills the pockets. Fails with the tooth that nothing is left of, or that nothing holds.
Result<Finished> Finish(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const TDentureParams& shape,
                        const std::optional<xMillingTool>& tool = {}, Job& job = Job::Silent());

/// The base without what reaches into something of the other jaw, or nearer to it than the gap. Nothing when it
/// doesn't.
Result<std::optional<xPolyDataPtr>> CutFree(xPolyData* base, xPolyData* other, float gap, Job& job = Job::Silent());

}  // namespace dentures
