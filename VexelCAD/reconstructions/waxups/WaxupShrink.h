#pragma once

#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"

/// Cutting back what was modelled in wax.
namespace WaxupWorkflow {

/// What was taken off, under one of the teeth: the shape of the veneer.
inline constexpr Role Reduction{"WaxupShrunkReducedIds", TCADObjectType{164}, "Shrink Reduction"};

/// Where the wax goes on to the next tooth it isn't cut back, or the bridge would be weak there. The user may paint
/// that over.
Status KeepJoints(CrownDesign& design, Job& job);
/// For each finished body. One that can't be made is told in the remarks.
Status TakeReduction(CrownDesign& design, Job& job);

}  // namespace WaxupWorkflow
