#pragma once

#include "VexelCAD/reconstructions/abutments/Notches.h"
#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

/// Abutments that are glued onto scanned bases, and over them what was modelled in wax. The crowns are a workflow of
/// their own that stands in for a step.
namespace WaxupAbutments {

/// The closed body, with its channel.
inline constexpr Role Abutment{"AbutmentShrunkId", TCADObjectType{68}, "Abutment"};
/// What its crown sits on: its outside as if it had no channel.
inline constexpr Role Top{"MergedTopMesh", TCADObjectType::Generic, "Abutment Top"};

/// Makes them anew, for one tooth or for all that take one. Each is at least as high as its base needs.
Act<CrownDesign> Shape(const TAbutmentParams& params, std::optional<int> tooth = {});
/// Made anew as the user has shaped it: with the rings, the pulls, the flat tops and the parameters of that plan.
Act<CrownDesign> Reshape(int tooth, const abutments::Plan& shaped);
abutments::FlatTop StartFlatTop(const WaxupBridgeDesign& design, int tooth);
/// Whether the channel goes on through the crown on that tooth's abutment.
Act<CrownDesign> OpenCrown(int tooth, bool open);

inline constexpr TAbutmentParams Telescope{.Kind = TAbutmentKind::Telescopic, .Angle = 3};
/// Cut back from the crown that it will carry.
inline constexpr TAbutmentParams Anatomical{
    .Kind = TAbutmentKind::Anatomical, .FlatTop = false, .ShrinkValue = 0.8f, .Angle = 0};
/// Prepared teeth have no screws.
Status PlanTelescopes(CrownDesign& design, Job& job);
bool IsTelescopic(const Design& design);
/// The way back from there took the bodies of those that there were.
Status ForgetNotches(CrownDesign& design, Job& job);
Status CutNotches(CrownDesign& design, Job& job);
/// Brushes may have changed the abutments since.
Status NeedShapes(CrownDesign& design, Job& job);

/// One more notch for that tooth's abutment, in its wall where that looks towards `side`. It is cut on the way on.
Act<CrownDesign> AddNotch(int tooth, const TAbutmentNotchParams& params, const ml::vec3f& side);
/// What else AbutmentNotches does with them.
Act<CrownDesign> ChangeNotches(const std::function<void(Design&, AbutmentPlans&)>& change);

/// The wax was modelled before there were abutments, and may be too thin over them.
Status CoverAbutments(CrownDesign& design, Job& job);
/// What the workflow of the crowns begins with.
std::shared_ptr<WaxupBridgeDesign> BeginCrowns(const WaxupBridgeDesign& host);
std::unique_ptr<xReconstruction> OpenCrowns(const WorkflowTable::Designs& start);
/// Both, for the step that it stands in for.
std::unique_ptr<xReconstruction> Open(const WorkflowTable::Designs& hosts);

}  // namespace WaxupAbutments
