/*
 * Turns the lengths into a round body of three rings, listed from the bottom up.
 */
#include "VexelCAD/library/dies/xMarginLineExtrusion.h"

#include "VexelCAD/library/dies/Outline.h"

xPolyDataPtr MakeMarginLineExtrusion(const TMarginLineExtrusionParams& params) {
    // With the defaults the radii are 4.4 / 2 + 0.5 = 2.7 and 3.2, at the heights 0, 2 and 9.
    const double narrow = params.Diameter / 2 + params.ConeOffset, wide = narrow + params.CylinderOffset;
    const double start = -params.VerticalOffset, cone = start + params.ConeHeight;
    return MakeRoundBody({{}, {0, 0, 1}}, std::array<std::array<double, 2>, 3>{
                                              {{narrow, start}, {wide, cone}, {wide, cone + params.CylinderHeight}}});
}
