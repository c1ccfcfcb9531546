#pragma once

#include <optional>
#include <vector>

#include "VexelCAD/library/scanbodies/RemoveScanBodies.h"

struct ImplantsMatch {
    teeth::ToothPose move;
    std::vector<double> apart;  ///< how far each implant still lies from its own place, in mm
};

/// Moves implants, as one scan shows them, onto the same ones as another scan shows them, in the same order. Each is
/// told by its platform and its axis. Nothing for a single one, which could turn.
std::optional<ImplantsMatch> MatchImplants(const std::vector<teeth::ToothPose>& from,
                                           const std::vector<teeth::ToothPose>& to);

/// From another scan, wherever it lies, to these scan bodies, all of which it has to show. It is open below, as jaws
/// are scanned.
std::optional<teeth::ToothPose> FindMoveOnto(const std::vector<StandingScanBody>& bodies, xPolyData& scan,
                                             Job& job = Job::Silent());
