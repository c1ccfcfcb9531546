#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// What is pressed over a framework of cut-back crowns: the whole crowns less the framework. A workflow of its own that
/// stands in for a step of theirs.
namespace Overpress {

enum Step : int { Blockout = 0, Modelation = 1, Finished = 2 };

/// The cut-back crown or bridge, under one of its teeth.
inline constexpr Role Framework{"FrameworkId", TCADObjectType{8}, "Framework"};
/// The framework without undercuts, so that the layer goes on along one direction.
inline constexpr Role BlockoutSurface{"BlockoutModelId", TCADObjectType{57}, "Blockout Surface"};

/// `gap`: between framework and layer; undercuts up to `retention` stay. In mm.
Act<CrownDesign> MakeBlockout(float gap, float retention);

void Register();

}  // namespace Overpress

namespace CrownWorkflow {

/// Leads from cut-back crowns to it.
void AddOverpressSteps(Workflow<CrownDesign>& table);

}  // namespace CrownWorkflow
