#pragma once

#include "VexelCAD/reconstructions/waxups/WaxupBridge.h"

/// What a provisional bridge is glued onto: a cap over each implant, round and closed on top. In mm.
struct SpacerBridgeDesign : WaxupBridgeDesign {
    float spacerRadius = 2.75f;              ///< at the gum
    float spacerTop = 2.25f;                 ///< radius
    float spacerHeight = 4.4f;               ///< above its flange
    PerTooth<float> lineHeights, lineRadii;  ///< of those that end on an edge of their locators, above the gum

    static void Fields(auto&& field) {
        WaxupBridgeDesign::Fields(field);
        field("BottomExtRadii", &SpacerBridgeDesign::spacerRadius);
        field("TopRadii", &SpacerBridgeDesign::spacerTop);
        field("Height", &SpacerBridgeDesign::spacerHeight);
        field("LocatorMarginHeights", &SpacerBridgeDesign::lineHeights);
        field("LocatorMarginRadii", &SpacerBridgeDesign::lineRadii);
    }
};

/// A provisional for implants that are loaded at once: modelled in wax, glued onto spacers, without a bar.
namespace SpacerBridge {

/// What is screwed onto the implant, where its library has that: a locator, or another ready-made abutment.
inline constexpr Role Locator{"LocatorId", TCADObjectType{88}, "Locator"};

/// At first they have room for all locators.
Status MakeSpacers(CrownDesign& design, Job& job);
/// A crown that grows around its spacer ends there, and not at the gum.
Status CoverSpacers(CrownDesign& design, Job& job);
/// Another shape for all. What was made for the old ones goes.
Act<CrownDesign> SetSpacers(float radius, float top, float height);
/// Where that tooth's spacer stands on the gum.
std::optional<ml::frame> FindFoot(const SpacerBridgeDesign& design, int tooth);
/// It ends around its locator, through that place on it, and not at the gum.
Act<CrownDesign> SetMargin(int tooth, const ml::vec3f& on);

}  // namespace SpacerBridge
