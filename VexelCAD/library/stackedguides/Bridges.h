#pragma once

#include "VexelCAD/library/stackedguides/GuideConnectors.h"

namespace stacked {

/// Joins a body that stands over the bone to the base's connectors, each by its plate and a bridge to the nearest place
/// of the body. `high`: up to which the bridges reach there. `room`: what they leave free. Fails with the connector
/// that it can't reach.
Result<xPolyDataPtr> JoinConnectors(xPolyDataPtr body, const std::string& name,
                                    const std::vector<PlacedConnector>& connectors, double high, xPolyData* room,
                                    const GuideLevels& levels, Job& job = Job::Silent());

}  // namespace stacked
