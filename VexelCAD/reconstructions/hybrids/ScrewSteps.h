#pragma once

#include "VexelCAD/reconstructions/engine/Workflow.h"

/// Steps of restorations on implants, for jaws where some teeth stand on none.
namespace ScrewSteps {

struct Steps {
    int supports, profiles, modelled, screws, abutments;
};
/// Only what stands on implants is led through the gum, screwed, and gets abutments. Where nothing does, the ways after
/// the screws begin at the modelled crowns.
void Adapt(WorkflowTable& table, const Steps& steps);

}  // namespace ScrewSteps
