#pragma once

#include "VexelCAD/reconstructions/stackedguides/StackedGuideWorkflow.h"

/// The connectors that join the sleeves' supports of an osteotomy guide to each other and to the guide.
namespace StackedGuideWorkflow {

/// Their numbers begin with the guide's.
inline constexpr int NextGuide = 100;
std::vector<int> BarsOf(const StackedGuideDesign& design, int guide);
/// In place of a guide: the bars by which the prosthesis is held, and those that strengthen it.
inline constexpr int ProsthesisHolder = 98, ReinforcementHolder = 99;
inline constexpr Role ProsthesisBar{"ProsthesisConnectorId", TCADObjectType{56}, "Connector"};
inline constexpr Role ReinforcementBar{"ReinforcementConnectorId", TCADObjectType{56}, "Connector"};
/// By the number of the bar.
const Role& BarRole(int number);
/// The holder whose bars are laid in a step; 0 where they are a guide's.
int HolderIn(int step);

/// One guide for all sleeves, with a connector through the middle of their supports, and from both ends to the guide. A
/// single support may need none.
Status InitializeBars(StackedGuideDesign& design, Job& job);
/// A guide's first one is like that; more lead straight from end to end. The prosthesis gets one from a connector that
/// has none.
Act<StackedGuideDesign> AddBar(int guide);
Act<StackedGuideDesign> RemoveBars(const std::vector<int>& numbers);
Act<StackedGuideDesign> LayBar(int number, const BarPath& path);
Status AttachBars(StackedGuideDesign& design, Job& job);

}  // namespace StackedGuideWorkflow
