#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"
#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

/// Of the channels only their seats and shapes count, and whether they go through the crown.
struct WaxupBridgeDesign : CrownDesign {
    AbutmentPlans channels;
    AbutmentPlans profiles;        ///< of crowns that go on through the gum; only their profiles count
    AbutmentPlans thimbles;        ///< that carry crowns of their own; only their parameters and directions count
    bool opensCrowns = false;      ///< over thimbles, to the screws
    float crownTolerance = 0.02f;  ///< by which the ways there are wider
    PerTooth<int> closedCrowns;    ///< 1 for those that hide the screws of their abutments
    PerTooth<int> ownBases;        ///< 1 for those beside abutments that have directions of their own

    Result<xPolyDataPtr> LeadOn(int tooth, xPolyDataPtr inside, Job& job) const override;
    Status KeepGum(const std::vector<int>& teeth, Job& job) override;
    xMarginLine ThimbleEdge(int tooth) const override;
    bool ComesOffAlone(int tooth) const override { return ownBases.count(tooth); }
    /// Where the way leads to abutments. The others keep what their crowns stand on.
    virtual bool TakesAbutment(int /*tooth*/) const { return true; }
    static void Fields(auto&& field) {
        CrownDesign::Fields(field);
        field("ScrewAccesses", &WaxupBridgeDesign::channels);
        field("EmergencyProfiles", &WaxupBridgeDesign::profiles);
        field("Thimbles", &WaxupBridgeDesign::thimbles);
        field("ExtendScrewAccesses", &WaxupBridgeDesign::opensCrowns);
        field("ExtendScrewAccessesToleranceOffset", &WaxupBridgeDesign::crownTolerance);
        field("ClosedCrowns", &WaxupBridgeDesign::closedCrowns);
        field("CrownsOnOwnBases", &WaxupBridgeDesign::ownBases);
    }
};

/// A waxup on scanned titanium bases, to which it is screwed. Panels of crowns work on it, too: to them it is a
/// Reconstruction<CrownDesign>.
namespace WaxupBridge {

using CrownWorkflow::ScrewAccess;

/// Whole, while panels of crowns have copies that lack what it adds. Null for a jaw that isn't worked on.
std::shared_ptr<const WaxupBridgeDesign> DesignOf(const xReconstruction& workflow, int tooth);

/// Upright in the middle of each margin.
Status PlaceChannels(CrownDesign& design, Job& job);
/// All as the user's hand has moved them.
Status TakeHand(CrownDesign& design, Job& job);
/// They end a little above the crowns, which are merged first. One that stays closed has no way to its screw any more,
/// nor has what became a pontic.
Status KeepOpenChannels(CrownDesign& design, Job& job);
/// That tooth's channel as it is now, with what the user's hand has moved; or nothing.
std::optional<abutments::Plan> FindChannel(const xReconstruction& workflow, int tooth);
/// One tooth's channel gets another shape, or another axis through the middle of its seat.
Act<CrownDesign> SetChannel(int tooth, const TPillarParams& shape, bool enabled,
                            const std::optional<ml::vec3f>& axis = {});
/// Back to the middle of its seat, from where it was moved.
Act<CrownDesign> ResetOrigin(int tooth);

}  // namespace WaxupBridge
