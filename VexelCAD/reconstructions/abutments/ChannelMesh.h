#pragma once

#include "VexelCAD/library/abutments/MakeAbutment.h"

/// The channel of an abutment's screw as one mesh, `height` above the platform. `wider` is added to its radius.
xPolyDataPtr MakeChannelMesh(const abutments::Plan& plan, float height, float wider = 0, float below = 0);
/// What it takes up of a crown, however high that is, and from `below` the platform on.
xPolyDataPtr MakeScrewAccess(const abutments::Plan& plan, float below = 0);
