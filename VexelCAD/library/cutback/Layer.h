#pragma once

#include "VexelCAD/library/bottoms/CrownBottom.h"
#include "VexelCAD/library/cutback/CutBack.h"

/// What is pressed or layered over a crown that was cut back. `framework` is the surface under it, closed, and may hold
/// other teeth, too. `body` is the whole crown, closed.
namespace crowns {

/// A crown as CutBack took and made it.
struct CutCrown {
    xPolyData* whole;  ///< its outside before
    xPolyData* left;   ///< the closed body that was made of it, not joined with others yet
    TCrownShrinkParams params;
    ShrinkAreas areas;
    xPolyData* screw = nullptr;  ///< the way to its screw: the wall around it stays
};

struct GrownCrown {
    xPolyDataPtr body;
    float most;  ///< by how much it grew at most, in mm
};
/// Where the wall had to stay the whole crown may lie on its framework, and the layer would have a hole. There it grows
/// outwards until `thickness` is between them. Places that weren't to be cut stay.
Result<GrownCrown> MakeRoomForLayer(const CutCrown& crown, xPolyData* framework, xPolyData* body, float thickness,
                                    Job& job = Job::Silent());

/// The thinnest place of the layer, of those that were to be cut: how deep the framework lies below the surface of the
/// body. Below 0 it sticks out.
ThinWall FindThinnestLayer(const CutCrown& crown, xPolyData* framework, xPolyData* body);

}  // namespace crowns
