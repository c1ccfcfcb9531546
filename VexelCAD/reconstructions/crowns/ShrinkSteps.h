#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Crowns are cut back, so that they can be veneered.
namespace CrownWorkflow {

/// The whole crown, with triangles small enough to paint on.
inline constexpr Role ShrinkBase{"CrownShrinkId", TCADObjectType{6}, "Crown Shrink"};
/// Its outside, cut back.
inline constexpr Role Shrunk{"ShrunkId", TCADObjectType{7}, "Shrunk Crown"};
/// The way to the screw with the wall that is to stay around it.
inline constexpr Role Protection{"ScrewAccessProtectionId", TCADObjectType{108}, "Screw Access Protection"};

/// What is cut back, and painted on.
Status BeginShrinking(CrownDesign& design, Job& job);
/// What the user painted on the tooth's crown. It has to be cut back anew.
Act<CrownDesign> SetShrinkAreas(const ShrinkAreas& areas, int tooth);
/// Cuts the crown of that tooth back, or all.
Act<CrownDesign> ShrinkCrowns(const TCrownShrinkParams& params, std::optional<int> tooth);
/// The tooth's crown as it was before, closed. Its wall grows to `thickness`, if that is above 0.
Result<xPolyDataPtr> CloseWhole(const CrownDesign& design, int tooth, float thickness, Job& job);
/// Crowns that are cut back follow the new edges of their insides, with the same amounts and what was painted on them.
Status FollowBottoms(CrownDesign& design, std::vector<int> teeth, Job& job);
/// Closes each to a body, after those that the user left out were cut back too.
Act<CrownDesign> FinishShrunkCrowns(const Role& body);
/// A channel that is wider by the wall around it.
xPolyDataPtr MakeProtection(xPolyData* channel, float thickness);
/// What lies within it of the whole crowns comes back to the finished ones.
Status KeepProtections(CrownDesign& design, Job& job);

}  // namespace CrownWorkflow
