#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// What only sets for taking bone away have: their base grows on the bone that stays, and for the printed bone there is
/// a prosthesis that plugs into it.
namespace StackedGuideWorkflow {

inline constexpr Role BoneAnatomy{"BoneModelBlockoutAnatomyId", TCADObjectType{237}, "Bone Model Anatomy"};
inline constexpr Role BoneBlockout{"BoneModelBlockoutModelId", TCADObjectType{57}, "Blockout Surface"};
inline constexpr Role BoneShell{"BoneGuideId", TCADObjectType::Guide, "Guide"};
inline constexpr Role BoneProsthesis{"BoneProsthesisId", TCADObjectType{239}, "Bone Prosthesis"};
inline constexpr Role PlatformBar{"PlatformBarId", TCADObjectType{56}, "Connector"};
/// What the base keeps off: beneath the level the bone that stays, above it all of the jaw.
inline constexpr Role BoneClearance{"BoneClearanceId", TCADObjectType{202}, "Blockout Anatomy"};

inline const ShellKind FixationShell{BoneBlockout, BoneAnatomy, BoneShell};

/// The bone beneath the level.
Status CreateBoneAnatomy(StackedGuideDesign& design, Job& job);
/// Runs an act that blocks out the scan of a design for that bone instead.
Status BlockOutBone(StackedGuideDesign& design, const Act<StackedGuideDesign>& act, Job& job);
Status NeedBoneBlockout(StackedGuideDesign& design, Job& job);
Status NeedFixationGuide(StackedGuideDesign& design, Job& job);
Status CreateBoneClearance(StackedGuideDesign& design, Job& job);
/// What the base and its supports stand on, in all sets.
xPolyData* GroundOf(const StackedGuideDesign& design);

/// Through all sleeve supports, as wide as they are, and beyond them at both ends.
Status InitializePlatformBar(StackedGuideDesign& design, Job& job);
Act<StackedGuideDesign> LayPlatformBar(const BarPath& path);
/// Over the bone that stays: the guide with the sleeves is that bar, the carrier is the plate within the outline. Both
/// get the connectors of the base.
Status AttachPlatformBar(StackedGuideDesign& design, Job& job);

Act<StackedGuideDesign> SetBoneProsthesis(const MeshPtr& prosthesis);
Status NeedBoneProsthesis(StackedGuideDesign& design, Job& job);
/// It ends on the reduced bone, with pegs for the holes there.
Status FinishBoneProsthesis(StackedGuideDesign& design, Job& job);

}  // namespace StackedGuideWorkflow
