#pragma once

#include "VexelCAD/library/abutments/Seat.h"
#include "VexelCAD/library/mesh/xPolyData.h"

/// The way through which the screw is reached. Lengths in mm, angles in degrees.
struct TPillarParams {
    float SlotRadii = 1.5f;  ///< of a straight channel, and of an inclined one below its bend
    bool Inclined = false;
    float TopRadius = 1.275f, TransitionHeight = 8;
    float BottomHeight = 0.1f, BottomRadius = 1.75f;
    float Rotation = 0;                   ///< of the tilt about the axis
    float Inclination = 0;                ///< -60 to 60
    float SplitWidth = 0;                 ///< makes an inclined channel oblong
    float VerticalOffset = 0;             ///< of the bend, along the axis
    float ExtendToleranceOffset = 0.02f;  ///< by which it is wider in the crown
    /// Of the form that the implant's screw asks for: upright as wide as its head, above that leaning.
    bool Parametric = false;
    float ScrewRadius = 2;
    float ScrewH = 1;     ///< where it begins to lean,
    float ScrewV = 0.3f;  ///< and how much higher on the side that it leans away from
    float ScrewL = 20;    ///< after which a narrowing one is round
    int ScrewType = 1;    ///< 2: narrowing
    /// By which the user has moved it off the implant's axis, above the foot, where the screw has its place.
    ml::vec3f Aside;
    bool operator==(const TPillarParams&) const = default;
};

namespace abutments {

struct ScrewChannel {
    ml::vec3f bend;       ///< where it leaves the implant's axis
    ml::vec3f direction;  ///< from there out
};
ScrewChannel FindChannel(const Seat& seat, const TPillarParams& params);
/// How far it may be moved aside, so that a driver still gets to the screw.
float FarthestAside(const TPillarParams& params);
/// From a place to the channel's wall; below 0 inside.
double DistanceToChannel(const Seat& seat, const TPillarParams& params, const ml::vec3f& place);

/// The space of the channel as closed bodies, which overlap. It begins `below` under the platform and ends `above` it,
/// both measured along the channel. `wider` is added to its radius.
std::vector<xPolyDataPtr> MakeScrewChannel(const Seat& seat, const TPillarParams& params, float below, float above,
                                           float wider = 0);

}  // namespace abutments
