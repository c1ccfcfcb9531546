#pragma once

#include "VexelCAD/library/guides/SleeveGuide.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// A star of slots in the face of a sleeve's support, by which the drill holder finds the turn of the implant's
/// connection. Lengths in mm.
struct SleeveIndex {
    GuideSleeve Sleeve;
    int Arms = 0;      ///< as many as the connection has sides
    double Angle = 0;  ///< by which the support widens towards the patient, in radians
    double Width = 1;  ///< of each slot
    double Depth = 1;  ///< from the sleeve's outer end inwards
};

/// A closed prism along z with the outline of a star: arms of one width around the axis, the first one along y. Empty
/// for fewer than three arms, or when they would cover all of the reach.
xPolyDataPtr MakeStar(double low, double high, double reach, double width, int arms);

/// What has to be cut out of a guide for each index, closed; slots don't go into the supports of other sleeves. Empty
/// where a connection has fewer than three sides.
Result<std::vector<xPolyDataPtr>> MakeSleeveIndexes(const std::vector<SleeveIndex>& indexes, Job& job = Job::Silent());

/// A closed body around a sleeve's axis. The profile tells, from one end to the other, how much wider than the sleeve's
/// support it is at a height along the sleeve's direction.
xPolyDataPtr MakeSleeveSpace(const GuideSleeve& sleeve, const std::vector<std::pair<double, double>>& profile);
