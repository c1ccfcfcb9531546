#pragma once

#include "VexelView/cad/articulator/JawsInStep.h"
#include "foundation/Result.h"

/// Takes off the restorations of a step what the other jaw passes through, as one step of undo: the lower jaw was at
/// these places, from where it lies. Tells which were cut, and why others weren't.
Result<QString> CutByMovements(xReconstruction& workflow, const std::vector<teeth::ToothPose>& places);
