#pragma once

#include <array>
#include <optional>
#include <span>

#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Job.h"

/// Brings a scan onto another one that shows some of the same: a new scan on an old one, a waxup on its model. Scans
/// only turn and shift. All lengths are millimetres.
namespace ml::matching {

/// 4x4, row by row.
using Matrix = std::array<double, 16>;

struct Scan {
    std::span<const vec3f> Points;
    std::span<const triangle_ids> Triangles;
};

struct Match {
    Matrix Move;      ///< from where the moving scan's points were given
    double Distance;  ///< mean, where both show the same
    double Share;     ///< of the moving scan that the other one shows as well
};

/// Without any start. Nothing when no place is surely right: scans without a fifth in common aren't always found.
std::optional<Match> FindMatch(const Scan& moving, const Scan& still, Job& job = Job::Silent());

/// From a start that is off by a few millimetres at most. Nothing when that doesn't end on the same surface.
std::optional<Match> RefineMatch(const Scan& moving, const Scan& still, const Matrix& start, Job& job = Job::Silent());
/// From the best of several starts.
std::optional<Match> RefineMatch(const Scan& moving, const Scan& still, std::span<const Matrix> starts,
                                 Job& job = Job::Silent());

/// The same for scans of which either may be only a small part of the other, such as the scan bodies in a jaw. `start`:
/// also looks near that place first.
std::optional<Match> MatchParts(const Scan& moving, const Scan& still, const std::optional<Matrix>& start = {},
                                Job& job = Job::Silent());

}  // namespace ml::matching
