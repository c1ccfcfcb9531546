#pragma once

#include <QPointF>
#include <vector>

class TImplant;

/// One measure of a sleeve. Places are millimetres in the upright plane through the implant's axis: to the right and
/// up.
struct SleeveDimension {
    QPointF From, To;          ///< ends of what is measured, level with each other or one above the other
    QPointF FromEdge, ToEdge;  ///< where the lines that lead there begin
    QPointF Off;               ///< the side on which the line stands
    double Distance = 0;       ///< how far out it stands; 0: where it measures
    double Mm = 0;
    bool Diameter = false;  ///< its number stands on the right, beside all of them
};

/// The sleeve's diameters and heights, its distance from the implant, and the drill's way from the sleeve's top to the
/// implant's end.
std::vector<SleeveDimension> DimensionsOf(const TImplant& implant, double unitsPerMm);
