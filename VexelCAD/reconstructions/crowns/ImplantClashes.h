#pragma once

#include "VexelCAD/reconstructions/crowns/CrownDesign.h"

/// Two implants onto which one rigid body is screwed. Their connections can't turn, so that each lets it in along its
/// own axis only.
struct ImplantClash {
    int tooth, other;
    double angle;  ///< between the axes, in degrees
};

/// In finished bodies: each such implant with the one from which it leans away most, each pair once.
std::vector<ImplantClash> FindImplantClashes(const CrownDesign& design);
