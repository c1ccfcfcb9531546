/*
 * Finds the curve sample nearest to a point and gives the plane across the curve there, asking
 * m_source for the curve on each call.
 */
#include "VexelView/panorama/TCrossSectionFunction.h"

ViewPlane TCrossSectionFunction::GetCrossImageVectors(const VolumePoint& origin, double offset) const {
    const TCurveSource* const curve = m_source();
    if (!curve || curve->Count() == 0) return {.Origin = origin};
    // The offset counts samples: nearest 40 and offset 2.7 give index 42.
    const CurveFrame frame = curve->GetCrossImageVectors(int(curve->FindNearestPoint(origin) + offset));
    return {frame.Point, frame.Tangent, frame.Binormal, frame.Normal};
}

CrossSectionPath::Place TCrossSectionFunction::GetPlace(const VolumePoint& origin) const {
    const TCurveSource* const curve = m_source();
    if (!curve || curve->Count() == 0) return {};
    return {double(curve->FindNearestPoint(origin)), double(curve->Count() - 1)};
}
