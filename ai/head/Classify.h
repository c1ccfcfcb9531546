#pragma once

#include "ai/head/TissueMap.h"
#include "ai/runtime/Model.h"

namespace ai {

struct ClassifyOptions {
    /// Takes the mean with the mirrored CT: better, in twice the time. Only for classes that have no side.
    bool mirrored = false;
    double from = 0, to = 1;  ///< this work's share of the job's progress
};

/// Runs a network with cubes as input over a part of the CT. Its patches overlap and are blended, so there are no
/// seams.
Result<ClassMap> Classify(const Ct& ct, const Model& model, const Grid& grid, Job& job,
                          const ClassifyOptions& options = {});

}  // namespace ai
