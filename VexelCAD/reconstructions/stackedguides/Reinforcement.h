#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// What strengthens the prosthesis of a "Natural FP1" set: rings around its screws, joined by a bar, all as thick as a
/// plane. It gets a slot for them, and is held by the base's connectors.
namespace StackedGuideWorkflow {

inline constexpr Role ReinforcementPlane{"ProsthesisReinforcementPlaneId", TCADObjectType{199},
                                         "Prosthesis Reinforcement Plane"};
inline constexpr Role Reinforcement{"ProsthesisReinforcementGuideId", TCADObjectType{226},
                                    "Prosthesis Reinforcement Guide"};
inline constexpr Role ReinforcementSlot{"ProsthesisOutlineId", TCADObjectType{227}, "Prosthesis Reinforcement Outline"};

/// Over the osteotomy guide, until the user moves it.
Status CreateReinforcementPlane(StackedGuideDesign& design, Job& job);
Status CreateReinforcementRings(StackedGuideDesign& design, Job& job);
Status CreateReinforcementSlot(StackedGuideDesign& design, Job& job);
/// One from each connector beside the prosthesis.
Status InitializeProsthesisBars(StackedGuideDesign& design, Job& job);
/// Joins them and the connectors to the prosthesis, which then gets the slot.
Status FinishNaturalProsthesis(StackedGuideDesign& design, Job& job);
/// Through all rings.
Status InitializeReinforcementBar(StackedGuideDesign& design, Job& job);
Status FinishReinforcement(StackedGuideDesign& design, Job& job);

}  // namespace StackedGuideWorkflow
