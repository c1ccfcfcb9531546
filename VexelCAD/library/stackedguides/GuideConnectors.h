#pragma once

#include "VexelCAD/library/stackedguides/GuideSupports.h"
#include "VexelCAD/library/stackedguides/xBRGPluginConnector.h"

namespace stacked {

/// Where a connector stands beside the jaw, as near as its pin allows: at the height where the guides part, its y into
/// the jaw. None where the jaw has no side.
std::optional<ml::frame> PlaceConnector(const ml::vec3d& near, xPolyData* patient, const GuideLevels& levels,
                                        const TBRGPluginConnectorParams& sizes);

struct PlacedConnector {
    std::string Name;
    TBRGPluginConnectorParams Sizes;
    ml::frame Place;
};

/// Joins the base and the guides above it, which then slide onto it along the way out of the jaw. Fails, and names the
/// connector, when it doesn't reach one of them or stands in another's or a pin's way. The pieces are then as they
/// were. Returns the pins that lock them. `ground`: what the base stands on, when that isn't the patient.
Result<std::vector<xPolyDataPtr>> AttachConnectors(GuidePieces& pieces, const std::vector<PlacedConnector>& connectors,
                                                   const std::vector<Support>& pins, xPolyData* patient,
                                                   const GuideLevels& levels, Job& job = Job::Silent(),
                                                   xPolyData* ground = nullptr);

}  // namespace stacked
