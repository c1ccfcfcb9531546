#pragma once

#include "VexelCAD/library/abutments/MakeAbutment.h"

class xImplantLibraryEntry;

/// The channel of an abutment's screw as one mesh, `height` above the platform. `wider` is added to its radius.
xPolyDataPtr MakeChannelMesh(const abutments::Plan& plan, float height, float wider = 0, float below = 0);
/// What it takes up of a crown, however high that is, and from `below` the platform on.
xPolyDataPtr MakeScrewAccess(const abutments::Plan& plan, float below = 0);
/// The way to that implant's screw through a body on its base, which may be null. Where the user lets it lean, it does
/// so above the base: the screw comes out of that upright.
TPillarParams ChannelFor(const xImplantLibraryEntry& implant, xPolyData* base, const abutments::Seat& seat);
