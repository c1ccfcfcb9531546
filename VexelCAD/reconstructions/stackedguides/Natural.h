#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// What only "Natural FP1" sets have: their prosthesis stands on the pinned base itself, and along a guide beside it
/// the bone is shaped.
namespace StackedGuideWorkflow {

/// What that guide grows over.
inline constexpr Role NaturalAnatomy{"NaturalBlockoutAnatomyId", TCADObjectType{202}, "Blockout Anatomy"};
inline constexpr Role NaturalBlockout{"NaturalBlockoutModelId", TCADObjectType{57}, "Blockout Surface"};
inline constexpr Role NaturalShell{"NaturalOffsetBlockoutModelId", TCADObjectType{224}, "Blockout Model Offset"};
inline constexpr Role Scallop{"ScallopGuideId", TCADObjectType{225}, "Scallop Guide"};
inline constexpr Role ScallopPlane{"OsteotomyGuideBaseId", TCADObjectType{199}, "Osteotomy Guide Base"};

inline bool IsNatural(const StackedGuideDesign& design) {
    return design.kind == StackedGuideDesign::Kind::Natural;
}

/// The scan of the set, unless the user has chosen another surface.
Status CreateNaturalAnatomy(StackedGuideDesign& design, Job& job);
Act<StackedGuideDesign> SetNaturalAnatomy(const MeshPtr& scan);
/// Runs an act that blocks out the scan of a design for that surface instead.
Status BlockOutNatural(StackedGuideDesign& design, const Act<StackedGuideDesign>& act, Job& job);
/// As thick as the user has set it.
Status CreateNaturalShell(StackedGuideDesign& design, Job& job);

Status CreateScallopGuide(StackedGuideDesign& design, Job& job);
Status ShowScallopPlane(StackedGuideDesign& design, Job& job);
/// Gives it its rim, and the connectors of the base.
Status AttachScallopOutline(StackedGuideDesign& design, Job& job);

}  // namespace StackedGuideWorkflow
