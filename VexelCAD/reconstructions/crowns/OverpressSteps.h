#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// What is pressed over a framework of cut-back crowns: the whole crowns less the framework. A workflow of its own that
/// stands in for a step of theirs.
namespace Overpress {

enum Step : int { Blockout = 0, Modelation = 1, Finished = 2 };

/// The cut-back crown or bridge, under one of its teeth.
inline constexpr Role Framework{"FrameworkId", TCADObjectType{8}, "Framework"};
/// The cut-back crown of one tooth, before it was joined with others.
inline constexpr Role SingleCrown{"FrameworkCrownId", TCADObjectType{7}, "Cut-Back Crown"};
/// The framework without undercuts, so that the layer goes on along one direction.
inline constexpr Role BlockoutSurface = Roles::BlockoutSurface;
/// To the panels of crowns it is the finished body.
inline constexpr Role Layer{CrownWorkflow::Finished.element, TCADObjectType{104}, "Pressed Layer"};

/// The offset is the gap between framework and layer. Undercuts up to the given depth stay, and the tool, if it counts,
/// gets its room.
Act<CrownDesign> MakeBlockout(const TMilledBottomParams& shape);

/// Layers have to be that thick, in mm.
inline constexpr float Thinnest = 0.2f;
/// The thinnest place of a tooth's layer, of those that were to be cut back for it.
crowns::ThinWall FindThinnest(const CrownDesign& design, int tooth);

/// Stands in for the step. The other one when the crowns were modelled in wax.
std::unique_ptr<xReconstruction> OverCrowns(const WorkflowTable::Designs& hosts);
std::unique_ptr<xReconstruction> OverWaxup(const WorkflowTable::Designs& hosts);

void Register();

}  // namespace Overpress
