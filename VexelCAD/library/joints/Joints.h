#pragma once

#include <memory>
#include <span>
#include <utility>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

/// Closed bodies that are joined by prefabricated connectors, and such that are cut into pieces which fit together.
namespace joints {

/// Both halves of a connector where it stands.
struct Connector {
    std::shared_ptr<xPolyData> lower, upper;
};

/// Each half becomes part of the body that it stands in, and leaves the other one free. Which half goes where, their
/// places tell. Fails, and names the connector, when one doesn't reach both bodies.
Result<std::pair<xPolyDataPtr, xPolyDataPtr>> Connect(xPolyData* first, xPolyData* second,
                                                      std::span<const Connector> connectors, Job& job = Job::Silent());

/// What the body has in the slot, and the rest. `smaller`: the same slot less the gap between both, or the slot itself.
/// Fails when it doesn't cut the body in two.
struct Pieces {
    xPolyDataPtr piece, rest;
};
Result<Pieces> Split(xPolyData* body, xPolyData* slot, xPolyData* smaller, Job& job = Job::Silent());
/// The same for bones, which may have hollows and lie in several pieces: only splinters go. Fails as NotFound when the
/// slot misses the body, and as BadInput when the piece couldn't come out of it.
Result<Pieces> CutOut(xPolyData* body, xPolyData* slot, xPolyData* smaller, Job& job = Job::Silent());

}  // namespace joints
