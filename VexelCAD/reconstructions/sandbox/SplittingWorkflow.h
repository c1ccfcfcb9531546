#pragma once

#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/models/ModelBuilderDesign.h"

/// As in ModelBuilderDesign.
struct DrawnSlots {
    PerTooth<xMarginLine> lines;
    std::vector<float> heights;
    PerTooth<std::vector<ml::vec3f>> bottoms;
};

/// Cuts a body into pieces that come off, along slots which the user draws on it.
namespace SplittingWorkflow {

/// What is left of the body.
inline constexpr Role Rest{"SplitVolumeId", TCADObjectType::Generic, "Split Volume"};
/// By the number of its slot.
inline constexpr Role Piece{"DetachableGingivaId", TCADObjectType{181}, "Detachable Gingiva"};

const Workflow<ModelBuilderDesign>& Table();

/// The numbers of the slots that are still to be subtracted.
std::vector<int> Left(const ModelBuilderDesign& design);
Act<ModelBuilderDesign> Subtract(const std::vector<int>& numbers);
/// The body is whole again.
Status RejectAll(ModelBuilderDesign& design, Job& job);

std::unique_ptr<xReconstruction> Open(const std::vector<int>& objects, const DrawnSlots& known);

}  // namespace SplittingWorkflow
