#pragma once

#include "VexelCAD/library/stackedguides/GuideLevels.h"

namespace stacked {

/// Stands on the carrier guide, upright to the planes, and holds the prosthesis. In mm.
struct TVadoraPluginConnectingConeParams {
    float Height = 6, BottomRadius = 2, TopRadius = 1.5f;
    bool operator==(const TVadoraPluginConnectingConeParams&) const = default;
};

struct ConnectingCone {
    std::string Name;
    ml::vec3d Place;  ///< on the plane of the carrier guide
    TVadoraPluginConnectingConeParams Sizes;
};
/// `deeper`: how far it reaches down into the guide; `wider`: all around, and at its top.
xPolyDataPtr MakeCone(const ConnectingCone& cone, const GuideLevels& levels, double deeper = 0, double wider = 0);

/// Joins the cones to the carrier guide and cuts their seats into the prosthesis, which then ends at the guide. It
/// comes off along the way out of the jaw. Fails, and names the cone, when it doesn't reach both; both are then as
/// they were.
Status AttachCones(xPolyDataPtr& carrier, xPolyDataPtr& prosthesis, const std::vector<ConnectingCone>& cones,
                   double tolerance, const GuideLevels& levels, Job& job = Job::Silent());

}  // namespace stacked
