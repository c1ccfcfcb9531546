#pragma once

#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"

/// The way from finished dentures to a guide that holds bought teeth where they belong while they are glued in: a
/// splint over the teeth, which connectors join to the base.
namespace DentureGuide {

enum Step : int { BiteSplint = 15, Connectors = 16, Texts = 20, GenuineCheck = 22, OtherConnectors = 116 };

/// Base and teeth in one piece, for the splint to lie on.
inline constexpr Role Anatomy{"DentureBaseAnatomyId", TCADObjectType{80}, "Denture Model"};
inline constexpr Role Splint{"DentureGuideSplintId", TCADObjectType{148}, "Bite Splint"};
/// The base with its halves of the connectors.
inline constexpr Role Guide{"DentureGuideId", TCADObjectType{19}, "Denture Guide"};

/// Workflows that are made above this module, and put themselves here.
using OpenGuest = std::function<std::unique_ptr<xReconstruction>(const std::vector<DentureDesign>& hosts)>;
OpenGuest& OpenSplint();
/// The hosts' first one gets its splint joined to its base.
OpenGuest& OpenConnectors();
/// What the guest made: the splint, or the joined splint and base.
inline constexpr Role MadeSplint{"DentureBaseId", Splint.type, Splint.name};
inline constexpr Role Joined{"MergedConnectorLabelId", TCADObjectType::Generic, "Merged Connectors"};

/// The denture in one piece, and with pockets for its teeth: what a guide begins with.
Status MakeBodies(DentureDesign& design, Job& job);
/// Adds the way and its steps.
Workflow<DentureDesign> AddTo(Workflow<DentureDesign> table);

}  // namespace DentureGuide
