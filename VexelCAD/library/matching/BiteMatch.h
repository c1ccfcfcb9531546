#pragma once

#include "VexelCAD/library/matching/SurfaceMatch.h"

/// How two jaws lie on each other.
namespace ml::matching {

/// Whether the scans face each other as closely as jaws that bite.
bool IsBite(const Scan& upper, const Scan& lower);

/// Brings a jaw to where it bites on the other one, by a scan that shows some of both from the side. Nothing when that
/// scan doesn't surely belong to both.
std::optional<Matrix> FindBite(const Scan& moving, const Scan& still, const Scan& bite, Job& job = Job::Silent());

}  // namespace ml::matching
