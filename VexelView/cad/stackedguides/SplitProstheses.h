#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// Its teeth and its base, to be made of different materials.
struct ProsthesisParts {
    MeshPtr teeth, base;
};
/// Both prostheses of a set, when the project has an object with the name "teeth" that tells which part these are.
/// Otherwise none.
Result<std::map<Role, ProsthesisParts>> SplitProstheses(const xReconstruction& workflow,
                                                        const StackedGuideDesign& design);
