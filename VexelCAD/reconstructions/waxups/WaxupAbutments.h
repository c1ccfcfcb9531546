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

/// Makes them anew, for one tooth or for all. Each is at least as high as its base needs.
Act<CrownDesign> Shape(const TAbutmentParams& params, std::optional<int> tooth = {});

/// One more notch for that tooth's abutment, in its wall where that looks towards `side`. It is cut on the way on.
Act<CrownDesign> AddNotch(int tooth, const TAbutmentNotchParams& params, const ml::vec3f& side);
/// What else AbutmentNotches does with them.
Act<CrownDesign> ChangeNotches(const std::function<void(Design&, AbutmentPlans&)>& change);

/// The numbers of the steps.
struct Steps {
    int shape, notches, last, crowns;
};
/// Leads on from the step where the channels are placed.
void AddSteps(WorkflowTable& bridge, int channels, const Steps& steps);
/// The same from modelled crowns on, for abutments that are cemented and have no screws.
void AddCemented(WorkflowTable& crowns, int modelled, const Steps& steps);
/// The same on prepared teeth: they are shaped in one step, and finished in the last one. `bottoms`: from there the
/// way leads on, once what the step needs for its first way is there.
void AddTelescopes(WorkflowTable& waxup, int bottoms, int shape, int last,
                   const char* label = QT_TR_NOOP("Telescopic Pillars"));

/// The workflow of the crowns, and what it begins with.
const WorkflowTable& CrownTable();
std::shared_ptr<WaxupBridgeDesign> BeginCrowns(const WaxupBridgeDesign& host);

void Register();

}  // namespace WaxupAbutments
