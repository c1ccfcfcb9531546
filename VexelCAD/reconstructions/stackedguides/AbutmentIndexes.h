#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// Notches in the carrier guide beside tilted abutments.
namespace StackedGuideWorkflow {

inline constexpr Role Index{"AbutmentIndexId", TCADObjectType{18}, "Abutment Index"};
/// What they take out of the guide, in sets for taking bone away.
inline constexpr Role Indexes{"AbutmentIndexesId", TCADObjectType{238}, "Abutment Indexes"};

/// One beside each tilted abutment, unless there are some.
Status InitializeIndexes(StackedGuideDesign& design, Job& job);
/// A new one at that place.
Act<StackedGuideDesign> AddIndex(const TVadoraPluginAbutmentIndexParams& sizes, const ml::frame& place);
/// They stay where the user has put them.
Act<StackedGuideDesign> ResizeIndexes(const std::vector<int>& numbers, const TVadoraPluginAbutmentIndexParams& sizes);
Act<StackedGuideDesign> RemoveIndexes(const std::vector<int>& numbers);
Status SubtractIndexes(StackedGuideDesign& design, Job& job);

}  // namespace StackedGuideWorkflow
