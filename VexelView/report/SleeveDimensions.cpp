/*
 * Works out the dimension lines for an implant's sleeve from the sleeve's mesh, its library data
 * and the implant's body. Levels are first brought to millimetres; then one helper adds the
 * diameters, stacked above the sleeve, and another the heights, in columns at its sides. An
 * implant without a body or a sleeve gives an empty list.
 */
#include "VexelView/report/SleeveDimensions.h"

#include "VexelView/items/TImplant.h"

std::vector<SleeveDimension> DimensionsOf(const TImplant& implant, double unitsPerMm) {
    const TPolyObjectVTK *const body = implant.GetPolyObjectVTK(), *const sleeve = implant.GetSleevePolyObject();
    if (!body || !sleeve) return {};
    const TSleeveInfo& info = implant.SleeveInfo();
    const ml::box3f& box = sleeve->Mesh().Bounds();
    const double width = double(box.max.x - box.min.x), height = sleeve->Mesh().Height();
    // A mesh of the library tells its outer measures only.
    const double outer = info.mesh ? width : double(info.dExternal), bore = info.mesh ? 0 : double(info.dInternal);
    const double lip = info.mesh ? 0 : double(info.lLip);
    // The widest part of the sleeve, at least as wide as outer; the columns at the sides are
    // measured from it.
    const double collar = lip > 0 ? std::max(outer, std::abs(double(info.dHexagon))) : outer;
    const double low = sleeve->Pose().Position.v[2] / unitsPerMm, top = low + height;
    const double seat = low - double(info.distanceFromImplant), tip = body->Bottom().v[2] / unitsPerMm;

    constexpr double row = 2, first = 2.7, column = 2, outerColumn = 9;  // mm
    std::vector<SleeveDimension> dimensions;
    const auto across = [&](double diameter, double level, int side, double distance) {
        // Leaves out the bore of a library mesh, which was set to 0 above.
        if (diameter <= 0) return;
        const QPointF from(-diameter / 2, level), to(diameter / 2, level);
        dimensions.push_back({from, to, from, to, QPointF(0, side), distance, diameter, true});
    };
    const auto along = [&](double from, double to, double edge, int side, double distance, double mm) {
        // A sleeve that sits directly on the implant gets no line for a distance of zero.
        if (std::abs(mm) < 0.005) return;
        const double x = side * collar / 2;
        dimensions.push_back({{x, from},
                              {x, to},
                              {side * edge / 2, from},
                              {side * edge / 2, to},
                              QPointF(side, 0),
                              distance,
                              mm,
                              false});
    };
    // Rows stand 2.7, 4.7 and 6.7 mm out; the third is used only when the collar is wider than the
    // sleeve.
    across(bore, top, 1, first);
    across(outer, top, 1, first + row);
    if (collar > outer) across(collar, top, 1, first + 2 * row);
    along(low, top, outer, -1, column, height);
    along(seat, low, outer, -1, column, double(info.distanceFromImplant));
    if (lip > 0) along(top - lip, top, collar, 1, column, lip);
    // With the sleeve's top at 12 and the implant's end at -10, the way is 22 mm. Its column is
    // far enough out to clear the lip's.
    along(tip, top, outer, 1, outerColumn, top - tip);
    return dimensions;
}
