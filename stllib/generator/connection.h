#pragma once

#include "stllib/generator/Lathe.h"
#include "stllib/generator/parts.h"

namespace generic {

/// The measures that implants and what screws into them share.
struct Fit {
    double mouth;          ///< radius at the platform
    double seat;           ///< radius where the cone or chamfer ends
    double seatEnd;        ///< its depth
    double flat;           ///< from the axis to the hexagon's flats
    double flatEnd;        ///< its depth
    double screw;          ///< radius of the screw
    double platform;       ///< radius of an abutment where it meets the implant
    bool outside = false;  ///< the hexagon stands on the platform
};
const Fit& FitOf(Connection connection);

/// From the rim of the platform into the implant, or over its hexagon, down to the end of the screw's bore.
void CutSocket(Lathe& lathe, const Fit& fit, double rim, double depth);
/// From the end of an abutment in the implant up to the platform.
void TurnPlug(Lathe& lathe, const Fit& fit);

}  // namespace generic
