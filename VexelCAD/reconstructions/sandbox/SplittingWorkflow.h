#pragma once

#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/models/ModelBuilderDesign.h"

/// As in ModelBuilderDesign.
struct DrawnSlots {
    PerTooth<xMarginLine> lines;
    std::vector<float> heights;
    PerTooth<std::vector<ml::vec3f>> bottoms;
};

/// Cuts bodies into pieces that come off, along slots which the user draws on one of them.
namespace SplittingWorkflow {

/// The numbers of the bodies are so far apart. Those of their pieces follow them, as the slots are counted.
inline constexpr int Apart = 1000;
/// A body that no slot has cut yet, or what is left of it.
inline constexpr Role Whole{"WholeVolumeId", TCADObjectType::Generic, "Imported"};
inline constexpr Role Rest{"SplitVolumeId", TCADObjectType::Generic, "Split Volume"};
inline constexpr Role Piece{"DetachableGingivaId", TCADObjectType{181}, "Detachable Gingiva"};
/// By their numbers, as they were drawn.
inline constexpr Role Drawn{"GingivaSlotId", TCADObjectType{175}, "Gingiva Slot"};
/// The space that a piece came out of.
inline constexpr Role Slot{"DetachableGingivaSlotId", TCADObjectType{182}, "Detachable Gingiva Slot"};

const Workflow<ModelBuilderDesign>& Table();

/// The numbers of the slots that are still to be subtracted.
std::vector<int> Left(const ModelBuilderDesign& design);
Act<ModelBuilderDesign> Subtract(const std::vector<int>& numbers);
/// The bodies are whole again.
Status RejectAll(ModelBuilderDesign& design, Job& job);

/// The slots are drawn on the first one.
std::unique_ptr<xReconstruction> Open(const std::vector<int>& objects, const DrawnSlots& known);

}  // namespace SplittingWorkflow
