#pragma once

#include "VexelCAD/catalogues/BarPath.h"
#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"
#include "VexelCAD/reconstructions/bars/BarPart.h"
#include "VexelCAD/reconstructions/crowns/Attachments.h"

/// A bar on the abutments of one jaw. To panels of crowns it is a bridge, a Reconstruction<CrownDesign>: its body is
/// milled, looked at and exported like one.
struct BarDesign : CrownDesign {
    AbutmentPlans abutments;     ///< that carry it
    BarPath bar;                 ///< in the patient
    int firstPoints = 0;         ///< control points that it began with: as many stay
    ml::vec3f up;                ///< out of the gum, between the abutments' axes
    float clearance = 1;         ///< that is wanted between the bar and the gum, in mm
    BarPartList parts;           ///< that hold the denture
    float slotRoundness = 0.1f;  ///< of the edges that their pockets leave, in mm
    TelescopicShape telescopic;
    bool isUnderBridge = false;  ///< what goes over it isn't taken out, and leaves the screws their way
    bool isSplit = false;        ///< it was made of the inside of its waxup

    static void Fields(auto&& field) {
        CrownDesign::Fields(field);
        field("Abutments", &BarDesign::abutments);
        field("Bar", &BarDesign::bar);
        field("NumOfInitControlPts", &BarDesign::firstPoints);
        field("Axis", &BarDesign::up);
        field("GingivaDistance", &BarDesign::clearance);
        field("BarParts", &BarDesign::parts);
        field("SlotCutRoundness", &BarDesign::slotRoundness);
        field("TelescopicBar", &BarDesign::telescopic);
        field("UnderBridge", &BarDesign::isUnderBridge);
        field("SplitBar", &BarDesign::isSplit);
    }
};

/// What it is made of. Finished bodies are under one of their teeth, as those of bridges are; the others under 0.
namespace BarRoles {

/// Closed, with its channel.
inline constexpr Role Abutment{"AbutmentShrunkId", TCADObjectType{68}, "Abutment"};
/// What has to stay free within an abutment: a closed body.
inline constexpr Role Room{"AbutmentRoomId", TCADObjectType::Generic, "Abutment Room"};
/// A base that is glued into the bar from below, as its library has it.
inline constexpr Role Base{"AbutmentBaseId", TCADObjectType::Generic, "Abutment Base"};
/// The scan without what is within the abutments.
inline constexpr Role Gum{"GingivaId", TCADObjectType{15}, "Gingiva"};
/// As it is laid between them.
inline constexpr Role Bar{"BarId", TCADObjectType{56}, "Bar"};
/// One body with the abutments: the same role as CrownWorkflow::Finished, by another name.
inline constexpr Role Merged{"BridgeMergedId", TCADObjectType{83}, "Merged Bar"};

inline constexpr Role Locator{"LocatorId", TCADObjectType{88}, "Locator"};
inline constexpr Role ScrewSeat{"ScrewSeatId", TCADObjectType{100}, "Screw Seat"};
inline constexpr Role Slot{"SlotId", TCADObjectType::Generic, "Slot"};
inline constexpr Role Spacer{"SpacerId", TCADObjectType{61}, "Spacer"};
/// By which a screw goes through the denture that it holds.
inline constexpr Role ScrewWay{"ScrewWayId", TCADObjectType::Generic, "Screw Way"};
inline constexpr Role ParametricScrewSeat{"ParametricScrewSeatId", TCADObjectType{101}, "Parametric Screw Seat"};
inline constexpr Role LocatorChannel{"LocatorChannelId", TCADObjectType{55}, "Locator Channel"};

}  // namespace BarRoles
