#pragma once

#include "ai/head/Classify.h"
#include "ai/head/Models.h"

namespace ai {

/// How likely each tissue is inside the box, on a grid of `spacing` mm: about 1.2 for Network::Head, 0.4 for bone and
/// teeth and 0.5 for canals with Network::Jaws.
Result<TissueMap> FindTissues(const Ct& ct, const Models& models, Network network, double spacing, const Box& box,
                              Job& job, const ClassifyOptions& options = {});

/// Where a jaw with its teeth is. NoResult if the map shows none.
Result<Box> FindJaw(const TissueMap& map, Jaw jaw);

}  // namespace ai
