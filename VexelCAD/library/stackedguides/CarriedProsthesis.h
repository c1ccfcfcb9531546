#pragma once

#include "VexelCAD/library/stackedguides/GuideLevels.h"

namespace stacked {

/// Whether it ends above the carrier guide, so that it can only stand there once it is lengthened from its border.
bool NeedsBorder(xPolyData* prosthesis, const GuideLevels& levels);

/// A prosthesis that ends flat on the carrier guide. One that is open below is lengthened down to it.
Result<xPolyDataPtr> StandOnCarrier(xPolyData* prosthesis, const GuideLevels& levels, Job& job = Job::Silent());

}  // namespace stacked
