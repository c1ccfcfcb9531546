#pragma once

#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"

struct TryInDesign : DentureDesign {
    float bottomOffset = 2.5f;  ///< half the wall's width on the base
    float planeShift = 0;       ///< of the plane in which both walls end, towards the upper jaw

    static void Fields(auto&& field) {
        DentureDesign::Fields(field);
        field("BottomOffset", &TryInDesign::bottomOffset);
        field("PlaneShift", &TryInDesign::planeShift);
    }
};

/// Guides to try new teeth and the bite in: a base on each jaw with a wall as high as the other jaw's lets it, and new
/// front teeth in the upper one. Designs are those of dentures, whose panels take part.
namespace TryInGuide {

enum Step : int {
    Blockout = 0,
    GuideBase = 1,
    TeethLandmark = 2,
    ReferenceWall = 3,
    TeethPlacement = 4,
    GingivalAttachment = 7,
    Modelation = 8,
    Finalized = 9
};

inline constexpr Role Wall{"WallIds", TCADObjectType{243}, "Denture Wall"};

extern const Workflow<TryInDesign> Table;

/// The same for both jaws, so that their walls still meet.
Act<TryInDesign> ShapeWalls(float bottomOffset, float planeShift);

void Register();

}  // namespace TryInGuide
